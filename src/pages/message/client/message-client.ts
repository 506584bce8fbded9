/*
 * Keeps one list of messages, fetched from the service or sent by the application's own views, and
 * decides which of them come up as cards or dialogs. Construction starts the work: stored messages
 * are read, the user is looked up, the installation is registered, the list is fetched and the
 * live connection opened. Fetched and live records pass through takeOnline into the list and the
 * popups, and emitMessages then tells the listeners. A new token raises the session number, and
 * asynchronous steps compare it with the number they began with, so a late answer for a former
 * user is dropped.
 */
import EventEmitter from 'eventemitter3';
import { debounce } from 'lodash-es';
import { getServiceSettings } from '@/platform/services/service-settings';
import type { MessageCategory, MessageNotice, MessageRecord } from '@/protocol/message-record';
import type { MessageAddresses } from '@/protocol/services';
import { readClientId, storeClientId } from './client-id';
import type { ClientEvents, ListFilter, MessageClientOptions, OpenTime } from './client-types';
import { GrowingPause } from './growing-pause';
import { LiveMessages, type LiveOwner, type MqttOptions } from './live-messages';
import { getMessageDatabase, type MessageDatabase, type StoredMessage } from './message-database';
import { countCategories, MessageList, newestFirst } from './message-list';
import type { HeaderOptions } from './message-requests';
import { MessageService } from './message-service';
import { Popups } from './popups';
import { isQuiet, setQuiet } from './quiet-days';
import { readOnlineMessage } from './read-online-message';

const RELOAD_DELAY = 2000;

/** The user agent's kind where nobody names the system. */
const systemOf = (agent: string) => (/ipad/i.test(agent) ? 'web-pad' : /mobile/i.test(agent) ? 'web-mobile' : 'web-pc');
/**
 * Only 'zh' and 'zh-CN' give 'zh'. Anything else, such as 'fr' or an empty value, gives 'en'.
 */
const toServiceLang = (lang = ''): 'zh' | 'en' => (lang === 'zh-CN' || lang === 'zh' ? 'zh' : 'en');

/** The messages of this installation, its user and its machines: which there are, which are read, which come up. */
export class MessageClient extends EventEmitter<ClientEvents> implements LiveOwner {
  readonly domainSpace: string;
  readonly platform: string;
  readonly system: string;
  readonly env: 'dev' | 'test' | 'prod';
  appVersion: string;
  area: 'cn' | 'eu' | 'us';
  /**
   * 0 while there is no user or while it isn't known who they are.
   */
  uid: string | number = 0;
  /**
   * Set only with openLocalMessage. Without it no stored messages are read and send() rejects.
   */
  db?: MessageDatabase;
  devices: string[] = [];
  deviceSnCode: string[] = [];
  openNotifyListener: boolean;
  /**
   * Field initializers run before the constructor's body, so LiveMessages is handed a client whose
   * platform, token and language aren't set yet.
   */
  readonly live = new LiveMessages(this);

  private readonly list = new MessageList();
  private readonly popups = new Popups();
  private readonly service?: MessageService;
  private readonly userPause = new GrowingPause();
  /**
   * Each call starts the 2000 ms anew, so a burst of live messages leads to one fetch after its
   * last message. There is no upper limit: a stream with shorter gaps keeps putting the fetch off.
   */
  readonly catchUp = debounce(() => void this.getOnlineMessages(), RELOAD_DELAY);
  private clientId = '';
  private currentToken: string;
  private currentLang: 'zh' | 'en';
  private isQuiet = isQuiet();
  /** Counts the users. What was asked for one of them is no answer for the next. */
  private session = 0;
  /**
   * Each fetch takes the next number from asked, and taken is the highest one whose answer was
   * used. If fetch 4 answers before fetch 3, taken is 4 and the answer to 3 is dropped; in the
   * usual order both are used, one after the other.
   */
  private fetches = { asked: 0, taken: 0 };
  /** Which dialogs still wait for a fetch to open them. */
  private readonly openTimes = new Set<OpenTime>();
  /** The service may not know yet what was read here. */
  private readonly readHere = new Set<string>();

  constructor(options: MessageClientOptions) {
    super();
    this.domainSpace = options.domainSpace ?? 'qarro';
    this.platform = options.platform;
    // An empty string counts as unnamed too, unlike the options that use ??.
    this.system = options.system || systemOf(navigator.userAgent);
    this.env = options.env ?? 'prod';
    this.area = options.area ?? 'us';
    this.appVersion = options.appVersion ?? '';
    // The field is set directly, because the setter would start a login of its own beside the one
    // in init().
    this.currentToken = options.token ?? '';
    this.currentLang = toServiceLang(options.lang);
    this.openNotifyListener = options.openNotifyListener ?? true;
    const settings = options.disableOnlineMessage ? undefined : getServiceSettings().messages?.[this.env];
    if (settings) this.service = new MessageService(settings, this);
    // The name is built from the fields set above, so this has to come after them.
    if (options.openLocalMessage) this.db = getMessageDatabase({ name: this.getDatabaseName() });
    // init() runs up to its first await before the constructor returns, so the '=> init' log is
    // emitted before a caller can add a listener.
    void this.init(options);
  }

  private async init({ passportStateListener }: MessageClientOptions): Promise<void> {
    this.clientID = this.clientID || crypto.randomUUID();
    // The listener may report a state at once. The session is read further down, after such a
    // change.
    passportStateListener?.(state => this.stateChange(state));
    this.emit('logger', ['=> init']);
    // This comes before the check for a service, so stored messages are shown even where there is
    // no service.
    void this.getLocalMessages();
    if (!this.domain) return;
    this.live.listenNetWorkChange();
    const { session } = this;
    await this.getUserInfo();
    await this.regClient();
    // If the user changed during the waits, changeUser() makes the fetch for 'login' and this one
    // asks for 'launch' alone. Without a token there is no login either.
    void this.getOnlineMessages(session === this.session && this.token ? ['login', 'launch'] : ['launch']);
    await this.live.createMqttClient();
  }

  // ---- who asks

  /** Where the service is; nothing when this deployment has none. */
  get domain(): MessageAddresses | undefined {
    return this.service?.addresses;
  }
  /**
   * Gives the service only when its addresses are known. Callers use ?. on it, so without a
   * service their requests are simply left out.
   */
  private get online(): MessageService | undefined {
    return this.domain && this.service;
  }
  get clientID(): string {
    return this.clientId || readClientId();
  }
  set clientID(id: string) {
    this.clientId = id;
    storeClientId(id);
  }
  get lang(): 'zh' | 'en' {
    return this.currentLang;
  }
  /**
   * The mapped values are compared, so going from 'zh' to 'zh-CN' changes nothing. A real change
   * fetches the list again, since the language is part of the headers.
   */
  set lang(value: string) {
    const lang = toServiceLang(value);
    if (lang === this.currentLang) return;
    this.currentLang = lang;
    void this.getOnlineMessages();
    this.emit('lang', lang);
  }
  get token(): string {
    return this.currentToken;
  }
  /**
   * Everything that belongs to the former user goes before the first request for the next one, and
   * without an await in between. Setting the same token again does nothing, so it can't serve to
   * repeat a login.
   */
  set token(value: string) {
    if (value === this.currentToken) return;
    this.currentToken = value;
    // From here on, every pending step that remembers the old number finds that it is outdated.
    this.session++;
    this.uid = 0;
    this.live.leaveUser();
    // A login that was never answered must not open dialogs for the next user. 'launch' stays, as
    // it belongs to the installation.
    this.openTimes.delete('login');
    this.list.dropOnline();
    this.popups.dropOnline();
    this.readHere.clear();
    this.emitMessages(false);
    void (value ? this.login() : this.logout());
  }

  /**
   * Other types are ignored. A 'token' state without a value sets an empty token and so logs out.
   */
  stateChange({ type, value = '' }: { type: string; value?: string }): void {
    if (type === 'token') this.token = value;
    else if (type === 'lang') this.lang = value;
    else if (type === 'appVersion') this.appVersion = value;
  }

  login(): Promise<void> {
    this.emit('logger', ['=> login']);
    return this.changeUser(['login']);
  }

  logout(): Promise<void> {
    this.emit('logger', ['=> logout']);
    return this.changeUser([]);
  }

  /**
   * The user may change during either wait, so the session is compared after both. An outdated
   * call stops quietly, because the newer change makes its own run. The live connection follows
   * the user last, when uid is set.
   */
  private async changeUser(openTimes: OpenTime[]): Promise<void> {
    const { session } = this;
    await this.getUserInfo();
    if (session === this.session) await this.regClient();
    if (session !== this.session) return;
    void this.getOnlineMessages(openTimes);
    this.live.followUser();
  }

  /** Until it is known who the user is, their own messages wait. */
  async getUserInfo(): Promise<string | number> {
    const { session } = this;
    // This call replaces a retry that is still planned.
    this.userPause.cancel();
    let uid: string | number = 0;
    try {
      // Without a token nothing is asked and uid stays 0.
      if (this.token) uid = (await this.online?.uid()) ?? 0;
      if (session === this.session) this.userPause.reset();
    } catch (error) {
      this.logFailure('getUserInfo', error);
      // The pause is planned only for the current user, and findUser() comes back here, so
      // failures go on planning retries until one succeeds or the user changes.
      if (session === this.session) this.userPause.then(() => void this.findUser());
    }
    if (session === this.session) this.uid = uid;
    // An outdated call gives the present user's uid and not its own result.
    return this.uid;
  }

  private async findUser(): Promise<void> {
    if (await this.getUserInfo()) this.live.followUser();
  }

  /**
   * Two names shift here: the client's platform is sent as code, and its system as platform.
   */
  getHeaders(): HeaderOptions {
    const { platform: code, system: platform, appVersion, clientID, token: utoken, lang } = this;
    return { code, platform, appVersion, clientID, utoken, lang };
  }

  /**
   * For 'qarro', 'kvx' and 'pc' this gives QARRO_KVX_PC in prod and QARRO_KVX_PC_TEST in test.
   * Another name opens another database, and messages stored under the old one no longer appear.
   */
  getDatabaseName(): string {
    const parts = [this.domainSpace, this.platform, this.system, ...(this.env === 'prod' ? [] : [this.env])];
    return parts.join('_').toUpperCase();
  }

  /**
   * A failure is only logged, so the callers go on to fetch the list without a registration.
   */
  async regClient(): Promise<void> {
    try {
      await this.online?.register(this.devices, this.deviceSnCode);
    } catch (error) {
      this.logFailure('regClient', error);
    }
  }

  // ---- machines whose messages are wanted

  setDevices(ids: string[], isRegistering = true): void {
    // Ids are added and never removed: ['a', 'b'] followed by ['b', 'c'] leaves a, b and c.
    this.devices = [...new Set([...this.devices, ...ids])];
    this.live.subscribeDevice();
    if (isRegistering) void this.regClient();
  }

  setDeviceSnCode(ids: string[], isRegistering = true): void {
    this.deviceSnCode = [...new Set([...this.deviceSnCode, ...ids])];
    this.live.subscribeDeviceSnCode();
    if (isRegistering) void this.regClient();
  }

  /**
   * Both lists are set without registering, so that one request carries the two of them.
   */
  setDeviceTopic({ devices, deviceSnCode }: { devices: string[]; deviceSnCode: string[] }): void {
    this.setDevices(devices, false);
    this.setDeviceSnCode(deviceSnCode, false);
    void this.regClient();
  }

  getDeviceSnCode(): string {
    return this.deviceSnCode.join(',');
  }

  // ---- the list

  /** Answers may come in any order: the latest question that is answered counts, and only for the user who asked. */
  async getOnlineMessages(openTimes: OpenTime[] = []): Promise<void> {
    const { online, session } = this;
    if (!online) return;
    // Open times stay in the set until an answer is used. If the fetch for 'login' fails, the next
    // one takes 'login' along.
    for (const time of openTimes) this.openTimes.add(time);
    const accepted = [...this.openTimes];
    const number = ++this.fetches.asked;
    try {
      const records = await online.list();
      if (session !== this.session || number < this.fetches.taken) return;
      this.fetches.taken = number;
      // Only the times this fetch set out with are removed; one added since then still waits for
      // its own fetch.
      for (const time of accepted) this.openTimes.delete(time);
      // The old records go only once the new ones are here, so a failed fetch leaves the list as
      // it was. No await follows, so listeners never see the gap.
      this.list.dropOnline();
      this.takeOnline(records, accepted);
    } catch (error) {
      this.logFailure('getOnlineMessages', error);
    }
  }

  private takeOnline(records: MessageRecord[], openTimes: OpenTime[]): void {
    const pushedOut: string[] = [];
    for (const message of records) {
      if (this.readHere.has(message.uuid)) message.status = 'read';
      this.messages.push(message);
      if (message.status === 'read' || message.notifyStatus === 'already') continue;
      // A missing openTime counts as 'now'. With openTimes of ['launch'], a dialog for 'launch' or
      // 'now' opens and one for 'login' doesn't.
      if (message.isModal && ['now', ...openTimes].includes(message.openTime ?? 'now') && !this.givesWay(message))
        this.popups.showDialog(message);
      // showCard may hand back a message. It is marked and reported here, because emitMessages()
      // reports only what is up at the end; local messages are unknown to the service and are left
      // out.
      const last = message.isNotify ? this.popups.showCard(message) : undefined;
      if (!last || last.isLocal) continue;
      last.notifyStatus = 'already';
      pushedOut.push(last.uuid);
    }
    if (this.openNotifyListener) this.reportNotified(pushedOut);
    this.emitMessages();
  }

  /** A message may come whole, and is then seen at once. The list is fetched in any case, when the burst is over. */
  takeLiveMessage(payload: string, isEvent: boolean): void {
    this.emit('mqttMessage', payload);
    if (isEvent) return;
    // The fetch is planned before the payload is read, so an unreadable or incomplete one still
    // brings the list up to date.
    this.catchUp();
    const message = readOnlineMessage(parseJson(payload));
    const isNew = message && !this.list.find(message.uuid);
    // The empty list of open times means that only dialogs for 'now' open from here.
    if (isNew && (message.title || message.content)) this.takeOnline([message], []);
  }

  /**
   * Stored messages only join the list. None of them is handed to the popups, so a restart doesn't
   * bring them up again.
   */
  async getLocalMessages(): Promise<void> {
    if (!this.db) return;
    try {
      const records = await this.db.getMessages();
      // What was sent meanwhile is there already, and may have come up.
      const known = new Set(this.messages.map(({ uuid }) => uuid));
      this.messages.push(...records.filter(({ uuid }) => !known.has(uuid)));
      this.emitMessages();
    } catch (error) {
      this.logFailure('getLocalMessages', error);
    }
  }

  /** Takes a message of one of the application's own views. */
  async send(notice: MessageNotice): Promise<string> {
    if (this.list.find(notice.uuid)) throw new Error('Message already exists');
    // Values before the spread are defaults that the notice may replace; those after it always
    // win. With the default openTime of 'not', a dialog opens by itself only if the notice says
    // 'now'.
    const message: MessageRecord = {
      isPin: false,
      openTime: 'not',
      ...notice,
      createdAt: Math.floor(Date.now() / 1000),
      isLocal: true,
      status: 'unread',
      notifyStatus: 'not',
    };
    // The message is listed before the database is awaited, so a second call with the same uuid is
    // refused in the meantime.
    this.messages.push(message);
    if (!this.db) throw new Error('db is not exist');
    try {
      // read() needs this key to change the stored record later.
      message.id = await this.db.add(message);
    } catch (error) {
      this.logFailure('send', error);
      throw error;
    }
    if (message.isModal && message.openTime === 'now' && !this.givesWay(message)) this.popups.showDialog(message);
    if (message.isNotify) this.popups.showCard(message);
    this.emitMessages();
    return 'Send successfully';
  }

  get messages(): MessageRecord[] {
    return this.list.all;
  }
  get category(): MessageCategory | undefined {
    return this.list.category;
  }
  get onlyUnRead(): boolean {
    return this.list.onlyUnRead;
  }

  /**
   * More than a getter: each call sorts the list and emits unreadCount.
   */
  getMessages(): MessageRecord[] {
    this.list.sort();
    this.emit('unreadCount', this.list.unread.length);
    return this.list.wanted;
  }

  getCategoryMessages(category: MessageCategory): MessageRecord[] {
    return this.messages.filter(message => message.category === category);
  }

  /**
   * Callers pass false where nothing new can have come up, and then the service isn't told again.
   * Cards and dialogs are handed out as copies, so a listener can't alter the popups through them.
   */
  emitMessages(isReporting = true): void {
    const { notifyMessages, modalMessages } = this;
    this.emit('messages', this.getMessages());
    this.emit('notifyMessages', [...notifyMessages]);
    this.emit('modalMessages', [...modalMessages]);
    if (!isReporting || !this.openNotifyListener) return;
    this.reportNotified(
      [...notifyMessages, ...modalMessages].filter(({ isLocal }) => !isLocal).map(({ uuid }) => uuid),
    );
    if (modalMessages.length === 0) return;
    this.emit('gtmXMessageModalCount', { total: modalMessages.length, category: countCategories(modalMessages) });
  }

  updateCategory(category?: MessageCategory): ListFilter {
    if (category !== this.category) {
      // A new category also ends the filter for unread messages.
      Object.assign(this.list, { category, onlyUnRead: false });
      this.emit('messages', this.getMessages());
    }
    return { category: this.category, onlyUnRead: this.onlyUnRead };
  }

  updateOnlyUnRead(): boolean {
    this.list.onlyUnRead = !this.onlyUnRead;
    this.emit('messages', this.getMessages());
    return this.onlyUnRead;
  }

  // ---- reading

  read(uuid: string, closesDialog = true): void {
    const message = this.list.find(uuid);
    if (message && message.status !== 'read') {
      message.status = 'read';
      if (!message.isLocal) void this.readOnline(uuid);
      else if (message.id !== undefined)
        this.db?.update(message.id, { status: 'read' }).catch(error => this.logFailure('read', error));
      this.popups.close('cards', uuid);
      if (closesDialog) this.popups.close('dialogs', uuid);
    }
    this.emitMessages(false);
  }

  async readOnline(uuid: string): Promise<void> {
    // Noted before the request, so the next fetch shows the message as read even if the service
    // was never told.
    this.readHere.add(uuid);
    try {
      await this.online?.read(uuid);
    } catch (error) {
      this.logFailure('readOnline', error);
    }
  }

  async readAll(): Promise<void> {
    // This array is used again after the statuses have changed, so it has to be a snapshot and not
    // a view that empties meanwhile.
    const { unread } = this.list;
    for (const message of unread) {
      message.status = 'read';
      if (!message.isLocal) this.readHere.add(message.uuid);
    }
    if (unread.some(({ category }) => category)) this.emit('gtmReadAll', countCategories(unread));
    this.popups.clear();
    this.emitMessages(false);
    // The records already carry the status 'read' and are stored whole. The truth test on id is
    // enough, since generated IndexedDB keys start at 1.
    const local = unread.filter((message): message is StoredMessage => Boolean(message.isLocal && message.id));
    try {
      // Both are started before either is awaited, so a failure of one doesn't keep the other from
      // running.
      await Promise.all([this.db?.batchUpdate(local), this.online?.readAll()]);
    } catch (error) {
      this.logFailure('readAll', error);
    }
  }

  // ---- what comes up

  get notifyMessages(): MessageRecord[] {
    return this.popups.cards;
  }
  get modalMessages(): MessageRecord[] {
    return this.popups.dialogs.sort(newestFirst);
  }
  get maxNotifyCount(): number {
    return this.popups.maxCards;
  }
  set maxNotifyCount(count: number) {
    this.popups.maxCards = count;
  }
  get notDisturb(): boolean {
    return this.isQuiet;
  }
  /**
   * Dialogs that are already open stay open; the setting counts when the next one would come up.
   */
  set notDisturb(isOn: boolean) {
    this.isQuiet = isOn;
    setQuiet(isOn);
  }

  updateNotDisturb(isOn: boolean): void {
    this.notDisturb = isOn;
  }

  /**
   * Until this is called with the listener off, nothing is reported as notified. The next
   * reporting emitMessages() then covers whatever is up at that time.
   */
  openNotifyListenerEvent(): void {
    this.openNotifyListener = true;
    this.emit('openNotifyListener', true);
  }

  /** A machine has begun to work, or none does any more. */
  setJobRuns(jobRuns: boolean): void {
    this.popups.setJobRuns(jobRuns);
    this.emitMessages();
  }

  openModal(uuid: string): void {
    const message = this.list.find(uuid);
    if (!message?.isModal) return;
    // Opened at the user's wish, so neither the open time nor the quiet setting is asked. read()
    // gets false, or it would close this dialog again.
    this.popups.openDialog(message);
    this.read(uuid, false);
  }

  closeModal(uuid: string): void {
    // A uuid without an open dialog ends here, so it isn't marked as read.
    if (!this.popups.close('dialogs', uuid)) return;
    this.emit('modalMessages', [...this.modalMessages]);
    this.read(uuid);
  }

  closeNotify(uuid: string): void {
    if (!this.popups.close('cards', uuid)) return;
    this.emit('notifyMessages', [...this.notifyMessages]);
    this.read(uuid);
  }

  /** The oldest card has been there long enough; its message stays unread. */
  shiftNotify(): void {
    if (this.popups.shiftCard()) this.emit('notifyMessages', [...this.notifyMessages]);
  }

  /**
   * The target goes only with the event; elsewhere the link always opens in a new tab.
   */
  openLink(url: string, target = 'home'): void {
    if (this.platform === 'kvx' && this.system === 'pc') this.emit('openLink', url, target);
    else window.open(url, '_blank');
  }

  /** The web page with all messages; nothing when the service has none. */
  get allMessagesUrl(): string {
    // The parts are joined without a separator, so the page address has to end with its own slash.
    return this.domain?.page ? `${this.domain.page}${this.lang}/message` : '';
  }

  openAllMessage(): void {
    if (this.allMessagesUrl) this.openLink(this.allMessagesUrl);
  }

  // ---- what the service learns

  async gtmMessageAction(report: { action: string; messageId: string }): Promise<void> {
    if (this.list.find(report.messageId)?.isLocal) return;
    await this.online?.action(report).catch(error => this.logFailure('gtmMessageAction', error));
  }

  /**
   * No service and a failed request both give false, so the caller has one case to handle.
   */
  async getMqttOption(): Promise<MqttOptions | false> {
    try {
      return (await this.online?.mqttOptions()) ?? false;
    } catch (error) {
      this.logFailure('getMqttOption', error);
      return false;
    }
  }

  /**
   * One message can be up as a card and a dialog at once, so the uuids are made unique. Without a
   * service the whole chain is skipped, .catch included.
   */
  private reportNotified(uuids: string[]): void {
    if (uuids.length === 0) return;
    this.online?.notified([...new Set(uuids)]).catch(error => this.logFailure('notified', error));
  }

  private logFailure(name: string, error: unknown): void {
    this.emit('logger', [`=> ${name} error`, error]);
  }

  /**
   * Both must hold: the message allows being held back and the user wants quiet. Only dialogs are
   * checked this way; cards come up regardless.
   */
  private givesWay({ notDisturb }: MessageRecord): boolean {
    return Boolean(notDisturb) && this.isQuiet;
  }
}

/**
 * Unreadable text gives undefined instead of throwing, so a bad payload doesn't break the live
 * handler.
 */
const parseJson = (text: string): unknown => {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
};

let shared: MessageClient | undefined;

/** The one client of the page, whatever later calls ask for. */
export const getMessageClient = (options: MessageClientOptions): MessageClient =>
  (shared ??= new MessageClient(options));

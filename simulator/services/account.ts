/*
 * Keeps the users and their login tokens and answers the account routes. Registering stores a
 * salted hash and goes straight on to a login, which issues a token and saves both lists. Later
 * requests carry that token, in the `utoken` header or the `ut` query parameter, and `find` turns
 * it back into a user. Other services ask through `userOf`, which throws for strangers, or
 * `uidOf`, which returns undefined for them.
 */
import { randomBytes, randomUUID, scryptSync, timingSafeEqual } from 'node:crypto';
import { authPage, loginPage, profilePage, settingsPage } from './account-pages';
import type { DataFolder } from './data-folder';
import { htmlPage } from './html';
import { ServiceFailure, type ServiceSimulator, type SimulatedRequest } from './server';

const LOGIN_EXPIRED = 20101;
const WRONG_PASSWORD = 20102;
const EMAIL_TAKEN = 20103;

interface User {
  uid: string;
  email: string;
  userName: string;
  salt: string;
  password: string;
}

/**
 * The result is 64 hex characters whatever the length of the password, which the comparison in
 * `login` relies on.
 */
const hash = (password: string, salt: string) => scryptSync(password, salt, 32).toString('hex');

/** Who may use the services: the account's interface and the pages by which users sign in. */
export class Accounts {
  readonly #users: User[];
  /** Users by their tokens. */
  readonly #tokens: Map<string, string>;

  constructor(
    private readonly simulator: ServiceSimulator,
    private readonly data: DataFolder,
  ) {
    this.#users = data.read<User[]>('users', []);
    this.#tokens = new Map(data.read<[string, string][]>('tokens', []));
    simulator
      .family('account', '/user/', '/passport/')
      .offer(address => {
        const areas = { page: `${address}/passport/`, api: address };
        // One object serves as the areas of each region and environment, so they share the same
        // addresses.
        const all = { cn: areas, eu: areas, us: areas };
        return { account: { prod: all, test: all, dev: all, local: all } };
      })
      .on('POST', '/user/register', ({ body }) => this.register(body.email, body.password))
      .on('POST', '/user/login', ({ body }) => this.login(body.email, body.password))
      .on('POST', '/user/logout', ({ headers }) => {
        // Ends this one login; other tokens of the same user stay valid. An unknown token changes
        // nothing.
        this.#tokens.delete(String(headers.utoken));
        this.save();
      })
      .on('GET', '/user/basic', request => this.describe(this.userOf(request)))
      .on('GET', '/preload/resources', () => ({}))
      .on('GET', '/passport/:language/login', () => htmlPage(loginPage))
      .on('GET', '/passport/:language/profile/settings', ({ query }) => {
        const token = query.get('ut') ?? '';
        const user = this.find(token);
        // Without a user `ut` is empty, and the page then overwrites the token kept in the browser
        // with it. `action` still repeats the token that was asked about.
        const answer = user
          ? { ut: token, userInfo: this.describe(user) }
          : { ut: '', userInfo: {}, msg: 'logged out' };
        return htmlPage(settingsPage({ action: `profile-settings-ut-cb-${token}`, ...answer }));
      })
      .on('GET', '/passport/:language/profile', ({ query }) => htmlPage(profilePage(this.find(query.get('ut') ?? ''))))
      .on('GET', '/passport/:language/authcb', ({ query }) => htmlPage(authPage(query.get('r') ?? '')));
  }

  register(email: string, password: string): { token: string } {
    // `login` normalises the address in the same way; if the two differed, a new user would not be
    // found.
    const name = String(email).trim().toLowerCase();
    if (!name || !password) throw new ServiceFailure(WRONG_PASSWORD, 'Enter an e-mail address and a password.');
    if (this.#users.some(user => user.email === name))
      throw new ServiceFailure(EMAIL_TAKEN, 'This address has an account.');
    const salt = randomBytes(16).toString('hex');
    const userName = name.split('@')[0];
    this.#users.push({ uid: randomUUID(), email: name, userName, salt, password: hash(password, salt) });
    // Also saves the user just added, since `login` writes both lists.
    return this.login(name, password);
  }

  login(email: string, password: string): { token: string } {
    const user = this.#users.find(user => user.email === String(email).trim().toLowerCase());
    // `timingSafeEqual` throws when the lengths differ, so both sides must be hex hashes from
    // `hash`.
    if (!user || !timingSafeEqual(Buffer.from(hash(String(password), user.salt)), Buffer.from(user.password)))
      throw new ServiceFailure(WRONG_PASSWORD, 'The address or the password is wrong.');
    const token = randomBytes(24).toString('hex');
    this.#tokens.set(token, user.uid);
    this.save();
    return { token };
  }

  /** The user who asks, or the refusal that every family gives to others. */
  userOf({ headers }: SimulatedRequest): User {
    const user = this.find(String(headers.utoken ?? ''));
    if (!user) throw new ServiceFailure(LOGIN_EXPIRED, 'login expired');
    return user;
  }

  /** Nothing when nobody is signed in. */
  uidOf(token: string): string | undefined {
    return this.find(token)?.uid;
  }

  private find(token: string): User | undefined {
    // Comes before the lookup, so a token can be treated as expired while it is still in the map.
    if (this.simulator.expiredTokens.has(token)) return undefined;
    const uid = this.#tokens.get(token);
    return uid ? this.#users.find(user => user.uid === uid) : undefined;
  }

  /**
   * Leaves out the salt and the hash, which must not go into replies.
   */
  private describe({ uid, email, userName }: User) {
    return { uid, email, userName };
  }

  /**
   * Tokens are written as pairs, from which the constructor rebuilds the map.
   */
  private save(): void {
    this.data.write('users', this.#users);
    this.data.write('tokens', [...this.#tokens]);
  }
}

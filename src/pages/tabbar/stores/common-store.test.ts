// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest';
import { beginPage } from '../testing/begin-page';
import { useCommonStore } from './common-store';
import { useTabsStore } from '../tabs/tabs-store';
import { useModalStore } from './modal-store';
import { useUserStore } from './user-store';

/**
 * Names by token. A token that isn't here gives an undefined name, like a login that nobody knows.
 */
const users: Record<string, string> = { ann: 'Ann', eve: 'Eve' };
vi.mock('@/cloud/account', () => ({
  getPassport: () => ({ userInfo: async (token: string) => ({ userName: users[token] }) }),
}));
vi.mock('@/platform/services/service-settings', async original => ({
  ...(await original<object>()),
  isMakerPage: (origin: string) => origin === 'https://maker.example',
}));
vi.mock('@/texts', async original => ({
  ...(await original<object>()),
  // Puts the values into the text, so that a test can find the user's name in a question.
  t: (key: string, values: object) => `${key} ${JSON.stringify(values)}`,
}));

let told: any[] = [];

beforeEach(() => void (told = beginPage()));

const picture = { url: 'https://designs.example/a.png' };

// The columns are the command, its fields, the action sent to a project in front, and the payload
// of a new tab. A picture with a file address leads to neither. The import command has no action,
// so it opens a tab in both halves of the test.
it.each([
  ['webCommandOpenUrl', {}, 'openVivra', { openVivra: true }],
  ['webCommandOpenImage', { payload: picture }, 'importImageOutSide', { importImage: picture }],
  ['webCommandOpenImage', { payload: { url: 'file:///etc/passwd' } }, undefined, undefined],
  ['webCommandOpenProjectAndImport', { certType: 'laser' }, undefined, { importPDF: true, certType: 'laser' }],
])('gives %s to the project in front, or to a new one', async (type, fields, action, payload) => {
  const tabs = useTabsStore();
  const open = vi.spyOn(tabs, 'PrepareAddNewTab').mockResolvedValue(undefined);
  await useCommonStore().openOutsideApp({ type, ...fields });
  expect(open.mock.calls.map(([request]) => request?.payload)).toEqual(payload ? [payload] : []);
  // From here a project is in front: a command with an action must reach it and open no tab.
  tabs.tabsData = [{ id: 'a', key: 'project', name: '', isChanged: false }];
  tabs.currentTabId = 'a';
  open.mockClear();
  await useCommonStore().openOutsideApp({ type, ...fields });
  expect(told.map(message => message.action)).toEqual(action ? [action] : []);
  expect(open).toHaveBeenCalledTimes(payload && !action ? 1 : 0);
});

it('takes no login of a link unless the user agrees to the account', async () => {
  const user = useUserStore();
  const change = vi.spyOn(user, 'changeAccount').mockResolvedValue();
  // 'positive' is the cancel button of this question and 'negative' changes the account, so Eve is
  // refused and Ann accepted.
  const ask = vi.spyOn(useModalStore(), 'ask').mockResolvedValueOnce('positive').mockResolvedValueOnce('negative');
  const follow = async (token: string) => {
    const count = ask.mock.calls.length;
    await useCommonStore().openOutsideApp({ type: 'none', token });
    // `openOutsideApp` doesn't wait for the question about the login, so the test has to. Unknown
    // tokens never raise one.
    if (token in users) await vi.waitFor(() => expect(ask).toHaveBeenCalledTimes(count + 1));
  };
  for (const token of ['eve', 'unknown', 'ann']) await follow(token);
  await vi.waitFor(() => expect(change.mock.calls).toEqual([['ann']]));
  expect(ask.mock.calls.map(([question]) => question.content)).toEqual([
    expect.stringContaining('Eve'),
    expect.stringContaining('Ann'),
  ]);
  // Neither an unknown token nor that of the present account asks again, so the count stays at
  // two.
  user.uToken = 'ann';
  await follow('nobody');
  await useCommonStore().openOutsideApp({ type: 'none', token: 'ann' });
  expect(ask).toHaveBeenCalledTimes(2);
});

it('takes the login of a web page as it comes only from the maker’s own', async () => {
  const login = vi.spyOn(useUserStore(), 'login').mockReturnValue();
  const ask = vi.spyOn(useModalStore(), 'ask').mockResolvedValue('positive');
  const request = (ut: string, origin?: string) => ({ from: 'qarro-passport-web', data: { ut }, origin });
  // A page of another origin gets a question instead of a login.
  useCommonStore().login(request('eve', 'https://partner.example'));
  await vi.waitFor(() => expect(ask).toHaveBeenCalledOnce());
  // An empty login from such a page, which would sign the user out, is dropped without a question.
  useCommonStore().login(request('', 'https://partner.example'));
  expect(login).not.toHaveBeenCalled();
  useCommonStore().login(request('ann', 'https://maker.example'));
  // A request without an origin goes through directly like the maker's, which makes two logins.
  useCommonStore().login(request('ann'));
  expect(login).toHaveBeenCalledTimes(2);
});

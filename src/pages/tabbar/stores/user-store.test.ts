// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest';
import type { ProfileAnswer } from '@/cloud/account';
import type { LoginPayload } from '@/cloud/account/passport-client';
import { beginPage } from '../testing/begin-page';
import { useUserStore } from './user-store';

const ANN = { ut: 'T', userInfo: { uid: 'ann' } };
/** The account client, with its answers in the test's hand. */
const client = {
  platform: 'loomwork',
  origin: '',
  // These two do nothing until the store calls openModal or checkAuthByProfile, which put the real
  // callbacks in their place. A test therefore has to make the store ask before it answers.
  signIn: (_: LoginPayload) => {},
  answerProfile: (_: ProfileAnswer) => {},
  openModal: (done: (payload: LoginPayload) => void): unknown => (client.signIn = done),
  checkAuthByProfile: (): Promise<ProfileAnswer> =>
    new Promise<ProfileAnswer>(resolve => (client.answerProfile = resolve)),
  // Fails each time, so every logout in these tests also shows that a failed request doesn't keep
  // the user signed in.
  logout: () => Promise.reject(new Error('Network Error')),
};
// client is read only when getPassport is called; the mock itself is set up before that constant
// exists.
vi.mock('@/cloud/account', () => ({ PROFILE_TIMEOUT: 'Receive messages timeout', getPassport: () => client }));

let told: any[] = [];
const names = () => told.map(({ eventName }) => eventName);

beforeEach(() => void (told = beginPage()));

it('answers every page that waits for the one login', async () => {
  const user = useUserStore();
  user.login({ platform: 'loomwork', loginKey: 'login-a' });
  user.login({ platform: 'loomwork', loginKey: 'login-b' });
  // finishLogin runs without a pause up to its profile question, so answerProfile on the next line
  // already belongs to it.
  client.signIn({ token: 'T' });
  client.answerProfile(ANN);
  await vi.waitFor(() => expect(names()).toEqual(['LoginResult', 'login-a', 'login-b']));
  expect(told[2]).toMatchObject({ data: ANN, status: 'success' });
  expect([user.uToken, localStorage.getItem('uToken')]).toEqual(['T', 'T']);
  expect(localStorage.getItem('sentry_user')).toContain('ann');
  await user.logout();
  expect(localStorage.getItem('sentry_user')).toBeNull();
});

it('stays signed out when an answer from before comes late, also without a network', async () => {
  const user = useUserStore();
  const check = user.checkAuthByProfile();
  await user.logout();
  // logout has raised the store's change counter, so this answer counts as outdated: no token is
  // set and no LoginResult follows.
  client.answerProfile(ANN);
  expect(await check).toMatchObject({ ut: '' });
  expect(names()).toEqual(['LogoutResult']);
  expect(localStorage.getItem('uToken')).toBeNull();
});

it('keeps the login when the account pages are silent', async () => {
  const user = useUserStore();
  user.login({ from: 'qarro-passport-web', data: { ut: 'T' } });
  // A timeout says nothing about the token, so 'T' stays and the views still get a LoginResult.
  client.answerProfile({ ut: '', userInfo: {}, msg: 'Receive messages timeout' });
  await vi.waitFor(() => expect(names()).toEqual(['LoginResult']));
  expect(user.uToken).toBe('T');
});

it('finds out who is signed in though the account pages were silent at the start', async () => {
  const user = useUserStore();
  localStorage.setItem('uToken', 'T');
  const check = user.checkAuthByProfile();
  client.answerProfile({ ut: '', userInfo: {}, msg: 'Receive messages timeout' });
  await check;
  // This answers a second question: after the timeout the store asked again by itself, as a token
  // is stored but no uid is known.
  client.answerProfile(ANN);
  await vi.waitFor(() => expect(told.at(-1)).toMatchObject({ eventName: 'LoginResult', data: ANN }));
});

import { type App, waitFor } from '../app';

/** Signs the application in, as a page of the maker's that knows the user does. */
export async function signIn(app: App, token: string): Promise<void> {
  const bar = await app.view('common');
  const login = (ut: string) =>
    HxApi.postMessageToMain('COMMON_VIEW:Login', { from: 'qarro-passport-web', data: { ut } });
  await bar.evaluate(login, token);
  const isSignedIn = () => bar.evaluate(() => Boolean(JSON.parse(localStorage.getItem('userInfo') ?? '{}').uid));
  await waitFor(isSignedIn, 'the login');
}

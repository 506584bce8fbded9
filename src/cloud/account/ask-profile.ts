export interface ProfileAnswer {
  /** Empty when nobody is signed in. */
  ut: string;
  userInfo: Record<string, unknown>;
  msg?: string;
}

/** The answer didn't come. */
export const PROFILE_TIMEOUT = 'Receive messages timeout';
const LONGEST_CHECK = 60_000;
const HOLDER_ID = 'check-auth-by-profile';

/** Asks a hidden page of the account service, which says `key` in its answer, who is signed in. Never rejects. */
export function askProfile(
  address: string,
  key: string,
  isAccountPage: (origin: string) => boolean,
): Promise<ProfileAnswer> {
  document.getElementById(HOLDER_ID)?.remove();
  const holder = document.createElement('div');
  holder.id = HOLDER_ID;
  holder.hidden = true;
  const frame = document.createElement('iframe');
  frame.width = frame.height = '0';
  frame.src = address;
  holder.append(frame);
  return new Promise(resolve => {
    const settle = (answer: ProfileAnswer) => {
      clearTimeout(timer);
      window.removeEventListener('message', listen);
      holder.remove();
      resolve(answer);
    };
    const listen = ({ origin, data }: MessageEvent) => {
      if (data?.action !== `profile-settings-ut-cb-${key}` || !isAccountPage(origin)) return;
      settle({ ut: data.ut ?? '', userInfo: data.userInfo ?? {}, msg: data.msg });
    };
    const timer = setTimeout(settle, LONGEST_CHECK, { ut: '', userInfo: {}, msg: PROFILE_TIMEOUT });
    window.addEventListener('message', listen);
    document.body.append(holder);
  });
}

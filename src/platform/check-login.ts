import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import { getAccountClient } from './services/account-client';
import { classifySender } from './message-senders';
import { postMessageToMain } from './view-messages';

export interface LoginRecord {
  /** The login token. */
  ut: string;
  userInfo?: { uid?: string; email?: string; userName?: string; [key: string]: unknown };
  [key: string]: unknown;
}

interface LoginMessage {
  action?: string;
  eventName?: string;
  type?: string;
  reason?: string;
  status?: string;
  data?: LoginRecord;
}

/** The logged-in user; asks for the login when there is none. Rejects when the user closes it. */
export async function checkLogin(): Promise<LoginRecord> {
  const known = await postMessageToMain(COMMON_VIEW_EVENT.GetUserInfo);
  return known?.ut ? { ...known, ut: known.ut } : askForLogin();
}

function askForLogin(): Promise<LoginRecord> {
  const loginKey = `login-${crypto.randomUUID()}`;
  return new Promise((resolve, reject) => {
    const settle = (action: () => void) => {
      window.removeEventListener('message', listen);
      action();
    };
    const listen = (event: MessageEvent<LoginMessage | undefined>) => {
      const message = event.data;
      if (!message || classifySender(event) !== 'view') return;
      const names = [message.action, message.eventName, message.type];
      if (names.includes('close-passport-login-modal') && message.reason === 'click-close-btn') {
        settle(() => reject(new Error('Login closed')));
      } else if (message.action === loginKey || message.eventName === loginKey) {
        const { status = 'fail', data } = message;
        settle(() =>
          status === 'success' && data?.ut
            ? resolve(data)
            : reject(new Error(`Login fail: ${JSON.stringify({ ...data, ut: undefined })}`)),
        );
      }
    };
    window.addEventListener('message', listen);
    const { platform } = getAccountClient();
    // Signing in takes as long as the user likes.
    postMessageToMain(COMMON_VIEW_EVENT.Login, { platform, loginKey }, 0).catch((error: unknown) =>
      settle(() => reject(error)),
    );
  });
}

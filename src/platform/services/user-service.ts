/*
 * Asks the user service about safety training and badges, and reports the connected machine to it.
 * All requests go through one helper that supplies the address, and those tied to a user read the
 * login token at the moment of the call.
 */
import { getLocalUToken, getUserServiceBase } from './environment';
import type { HttpConfig } from './http';
import { requestOnce } from './request';

let base: string | undefined;

const ask = <Result>(url: string, config: HttpConfig = {}) => {
  // Looked up at the first request and then kept, so a later change of environment does not reach
  // these calls until the page loads again.
  base ??= getUserServiceBase();
  return requestOnce<Result>({ baseURL: base, url, ...config });
};

const JSON_HEADERS = { 'content-type': 'application/json;charset=UTF-8' };

export interface LearningStatus {
  isFinish: boolean;
  isHave: boolean;
  printIsFinish: boolean;
  printIsHave: boolean;
}

export const getLearningStatusByApi = () =>
  ask<LearningStatus>('/v1/safety/getPrizeInfo', { headers: { ...JSON_HEADERS, uToken: getLocalUToken() } });

/** The certificate of a finished training, a PDF. */
export const getUserLearnCredential = (params: { certType: string }) =>
  ask<Blob>('/v1/safety/getPrizePDF', { params, responseType: 'blob', headers: { uToken: getLocalUToken() } });

export const getBadgeListByApi = () => ask<Record<string, any>>('/v1/safety/getBadge', { headers: JSON_HEADERS });

/** Tells the service which machine a logged-in user works with. Never rejects. */
export async function reportDeviceInfo(data: { sn: string; device: string; connectType: string }): Promise<void> {
  const uToken = getLocalUToken();
  // Without a login nothing is sent, and the promise still resolves.
  if (!uToken) return;
  try {
    await ask('v1/portrait/user/report/device-info', { method: 'post', data, headers: { uToken } });
  } catch (error) {
    console.error('reportDeviceInfo error', error);
  }
}

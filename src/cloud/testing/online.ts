import { settings } from './settings';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { vi } from 'vitest';
import { setDataFolder } from '@/host/files/data-paths';
import { cancelServiceRequest, sendServiceRequest } from '@/host/online/service-requests';
import { cancelUpload, uploadObject } from '@/host/online/uploads';
import { setLocalUToken } from '@/platform/services/environment';
import type { Account } from '@/recovery/project-source';
import { useUserStore } from '@/project/stores/user-store';
import { files } from '@/project/testing/fake-host';
import type { UploadRequest } from '@/protocol/services';
import { startServices } from '../../../simulator/services';
import { packProject } from '../sync/pack-project';
import { describeProject } from '../sync/project-state';
import { packer } from '../sync/packer';

/** The services, and a host between them and this page. */
export async function startOnline() {
  const folder = mkdtempSync(join(tmpdir(), 'loomwork-online-'));
  const services = await startServices(join(folder, 'services'));
  const emails = new Map<string, string>();
  const register = (email: string): Account => {
    const { token } = services.accounts.register(email, 'secret');
    const uid = services.accounts.uidOf(token)!;
    emails.set(uid, email);
    return { uid, token };
  };
  const [ann, ben] = [register('ann@example.com'), register('ben@example.com')];

  /** The host finds in the recovery folder what the page has put there. */
  const upload = (request: UploadRequest) => {
    if (request.resource) {
      const name = `temp_project/${request.resource.file}`;
      mkdirSync(dirname(join(folder, name)), { recursive: true });
      writeFileSync(join(folder, name), files.get(`/data/${name}`)!);
    }
    return uploadObject(request);
  };
  Object.assign(settings, services.simulator.settings);
  setDataFolder(folder);
  const handlers: Record<string, (payload: any) => unknown> = {
    serviceRequest: sendServiceRequest,
    cancelServiceRequest,
    uploadObject: upload,
    cancelUpload,
  };
  Object.assign(globalThis, {
    $rpcClient: {
      sendSync: () => settings,
      invoke: async (type: string, payload: unknown) => handlers[type](payload),
      on: () => {},
      off: () => {},
    },
  });
  // Tests have no workers.
  vi.spyOn(packer, 'packProject').mockImplementation(request => packProject(structuredClone(request)));
  vi.spyOn(packer, 'describeProject').mockImplementation(data => describeProject(structuredClone(data)));

  return {
    ...services,
    ann,
    ben,
    emailOf: (uid: string): string => emails.get(uid)!,
    /** For the editor that was opened last. */
    signIn({ uid, token }: Account = ann): void {
      setLocalUToken(token);
      Object.assign(useUserStore(), { uToken: token, userInfo: { uid } });
    },
    async stop(): Promise<void> {
      await services.simulator.close();
      rmSync(folder, { recursive: true });
    },
  };
}

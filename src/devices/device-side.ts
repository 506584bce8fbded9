import { pathOfFile } from '@/platform/files/path-of-file';
import type { DeviceSide } from '@/project/neighbours';
import { lazily } from '@/project/lazily';
import { useConnectorStore } from './connector/connector-store';
import { ExtManager } from './extension/ext-manager';
import { useProjectGuideStore } from './guide/project-guide-store';

const own = {
  get extList() {
    return ExtManager.extList;
  },
  getNameById: extId => ExtManager.getNameById(extId),
  getExtCoverById: extId => ExtManager.getExtCoverById(extId),
  addExtFile: async file => ExtManager.addExtFile({ path: (await pathOfFile(file)) ?? '', name: file.name }),
  checkDisplayIsInArea: () => void useProjectGuideStore().checkDisplayIsInArea(),
  setTextFontFamily: family => useProjectGuideStore().setTextFontFamily(family),
} satisfies Partial<DeviceSide>;

const machines = lazily<Omit<DeviceSide, keyof typeof own>>(useConnectorStore);

/** What other areas know of the machines: the connector store, and a few things of the installed packages. */
export const device = new Proxy(own, {
  get: (target, name) => Reflect.get(name in target ? target : machines, name) as unknown,
}) as typeof own & typeof machines;

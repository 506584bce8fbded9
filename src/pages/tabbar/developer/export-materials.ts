import { downloadFile } from '@/platform/files/save-file';
import { logger } from '@/platform/logger';
import { getDomain } from '@/platform/services/environment';
import { request } from '@/platform/services/request';
import { builtInMaterials } from '@/library/materials/built-in-materials';
import { materialUtil } from '@/library/materials/material-file';
import type { KvxFormEntry } from '@/ui';

/** The materials that the maker's service hands out to everybody. */
async function getPresetMaterials(): Promise<unknown> {
  try {
    return await request({ url: `${getDomain().domain.url}/v2/web/materials/preset` });
  } catch (error) {
    logger.error('获取在线材料数据出错', error);
    return undefined;
  }
}

const button = (label: string, act: () => unknown): KvxFormEntry => ({
  id: label,
  type: 'button',
  label,
  attrs: {
    onClick: async () => {
      try {
        await act();
      } catch (error) {
        logger.error('导出材料数据出错', error);
      }
    },
  },
});

/** A download named after its button. */
const exporting = (label: string, read: () => unknown) =>
  button(label, async () => {
    const list = await read();
    if (list) downloadFile(`${label}.json`, JSON.stringify(list, null, 2));
  });

export const materialExports: KvxFormEntry[] = [
  button('当前使用材料数据', () => materialUtil.openMaterialFile()),
  exporting('原始内置材料数据', () => builtInMaterials),
  exporting('在线内置材料数据', getPresetMaterials),
];

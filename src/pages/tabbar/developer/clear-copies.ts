import type { MessageApi } from 'naive-ui';
import { postMessageToMain } from '@/platform/view-messages';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import { CloudStorageDBManager } from '@/recovery/copy-database';
import { DB_TABLES } from '@/recovery/database-names';

/** Removes the copies of all projects, while none is open. */
export async function clearCopies(messages: MessageApi): Promise<void> {
  const openProjects = (await postMessageToMain(COMMON_VIEW_EVENT.GetProjectTabLength)) ?? 0;
  if (openProjects > 0) return void messages.error('请关闭所有项目 tab 页面后再执行此操作');
  try {
    const { dbInstance } = new CloudStorageDBManager();
    await dbInstance.run(DB_TABLES.map(({ storeName }) => ({ do: 'clear', store: storeName })));
    messages.success('清除成功');
  } catch (error) {
    console.error('[云存储]：清除数据库失败：', error);
    messages.error('清除失败，请控制台查看错误信息');
  }
}

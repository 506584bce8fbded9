import { gtmUpdatePlugin } from '@/platform/analytics/device-events';
import { deviceService } from '@/platform/bridge';
import { getUpdateParams } from '@/platform/check-update';
import { logger } from '@/platform/logger';
import { getDomain } from '@/platform/services/environment';
import { MockDataKeys, tryUseMockedData } from '@/platform/versions';

const NOT_BUILT_IN = '0.0.0';
const hasService = () => Boolean(getDomain().domain.commonApi);

/** Installs a missing device extension: the service's package, else the built-in one. False when neither is there. */
async function installExtension(extId: string): Promise<boolean> {
  const version = await deviceService.getBuildInExtVersion(extId);
  const answer = hasService()
    ? await deviceService.checkExtShouldUpdate({ extId, ...getUpdateParams(version) })
    : undefined;
  const content = answer?.shouldUpdate ? answer.data.contents?.[0] : undefined;
  if (!content) {
    if (version === NOT_BUILT_IN) return false;
    await deviceService.updateExt({ extId });
    return true;
  }
  const { url, md5, name } = content;
  const filePath = await deviceService.downloadExt({ url, md5, name });
  await deviceService.updateExt({ filePath, extId });
  return true;
}

/**
 * Takes a newer list of models over and, if wanted, installs what is missing of it. One that fails keeps no other out; the
 * first failure is thrown at the end. Gives how many were installed.
 */
export async function checkExtUpdate({
  shouldCheckUpdate,
  isAutoUpdateExt,
}: {
  shouldCheckUpdate?: boolean;
  isAutoUpdateExt?: boolean;
}): Promise<number> {
  const failures: unknown[] = [];
  let installed = 0;
  // Without a version the host takes that of the list it has.
  const version = tryUseMockedData(MockDataKeys.ExtListVer);
  if (shouldCheckUpdate && hasService()) await deviceService.checkUpdateConfig({ ...getUpdateParams(''), version });
  const missing = isAutoUpdateExt ? (deviceService.getExtShouldDownload() ?? []) : [];
  for (const extId of missing) {
    try {
      if (await installExtension(extId)) installed++;
    } catch (error) {
      logger.error('=> checkExtUpdate', extId, error);
      failures.push(error);
    }
  }
  const [failure] = failures;
  if (failure === undefined) {
    gtmUpdatePlugin({ result: 'success' });
    return installed;
  }
  gtmUpdatePlugin({ result: 'fail', fail_reason: failure instanceof Error ? failure.message : String(failure) });
  throw failure;
}

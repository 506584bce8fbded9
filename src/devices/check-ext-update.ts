import { gtmUpdatePlugin } from '@/platform/analytics';
import { deviceService } from '@/platform/bridge';
import { getUpdateParams } from '@/platform/check-update';
import { logger } from '@/platform/logger';
import { MockDataKeys, tryUseMockedData } from '@/platform/versions';

interface PackageAnswer {
  shouldUpdate?: boolean;
  data?: { contents?: { url: string; md5: string; name: string }[] };
}

/** Installs what is newer for one device extension: the service's package, else the built-in one. */
async function updateExtension(extId: string): Promise<void> {
  const version = (await deviceService.getBuildInExtVersion(extId)) as string;
  const answer = (await deviceService.checkExtShouldUpdate({ extId, ...getUpdateParams(version) })) as PackageAnswer;
  if (!answer?.shouldUpdate) {
    await deviceService.updateExt({ extId });
    return;
  }
  const content = answer.data?.contents?.[0];
  if (!content?.url) {
    logger.warn('=> extension without a package', extId);
    return;
  }
  const { url, md5, name } = content;
  const filePath = (await deviceService.downloadExt({ url, md5, name })) as string;
  await deviceService.updateExt({ filePath, extId });
}

/** Looks for newer device extensions and, if wanted, installs them. */
export async function checkExtUpdate({
  shouldCheckUpdate,
  isAutoUpdateExt,
}: {
  shouldCheckUpdate?: boolean;
  isAutoUpdateExt?: boolean;
}): Promise<void> {
  try {
    if (shouldCheckUpdate) {
      // Without a version the host takes that of the list it has.
      const version = tryUseMockedData(MockDataKeys.ExtListVer);
      await deviceService.checkUpdateConfig({ ...getUpdateParams(''), version });
    }
    if (isAutoUpdateExt)
      for (const extId of (deviceService.getExtShouldDownload() ?? []) as string[]) await updateExtension(extId);
    gtmUpdatePlugin({ result: 'success' });
  } catch (error) {
    logger.error('=> checkExtUpdate', error);
    gtmUpdatePlugin({ result: 'fail', fail_reason: error instanceof Error ? error.message : String(error) });
    throw error;
  }
}

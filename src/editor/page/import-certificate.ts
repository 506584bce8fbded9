/*
 * Brings the user's certificate onto the canvas as an image. The document is fetched, sent to the
 * main view to be turned into a picture, and the resulting file goes to the image import. A
 * loading message stands for as long as this takes, and a failure at any of these steps is logged
 * and shown as one error message.
 */
import { GTM_IMAGE_SOURCE } from '@/platform/analytics/sources';
import { logger } from '@/platform/logger';
import { useMessageStore } from '@/platform/message-store';
import { getUserLearnCredential } from '@/platform/services/user-service';
import { postMessageToMain } from '@/platform/view-messages';
import { COMMON_VIEW_EVENT } from '@/protocol/view-events';
import { useImportStore } from '@/project/stores/import-store';

/** The user's training certificate as a picture, which the tab bar makes of the document. */
async function fetchCertificate(certType: string): Promise<File | undefined> {
  const document = await getUserLearnCredential({ certType });
  // No document is not an error: the import then ends without a picture and without an error
  // message.
  if (!document) return undefined;
  const request = { buffer: await document.arrayBuffer(), type: document.type };
  const picture = await postMessageToMain(COMMON_VIEW_EVENT.TransformPDF, request, 0);
  // An empty answer has to be thrown to reach the error message; returning undefined would pass
  // for a missing document.
  if (!picture) throw new Error('The certificate could not be read.');
  return new File([picture.buffer], picture.fileName, { type: picture.type });
}

/** Places the certificate on the canvas. */
export async function importCertificate(certType = ''): Promise<void> {
  const messages = useMessageStore();
  const key = `pt-${Date.now()}`;
  messages.pushMessage({
    key,
    type: 'loading',
    contentI18nKey: 'common.msg.material_loading',
    options: { duration: 0 },
  });
  try {
    const file = await fetchCertificate(certType);
    // Awaited, so that the loading message stays until the image is opened and a rejection still
    // lands in the catch below.
    if (file) await useImportStore().openImage({ file, source: GTM_IMAGE_SOURCE.CERT });
  } catch (error) {
    logger.error('=> certificate', error);
    messages.pushMessage({ type: 'error', contentI18nKey: 'editor.certificate_import.load_fail' });
  } finally {
    // Reached after success, failure and a missing document alike; the key picks out the message
    // pushed above.
    messages.destroyMessage({ key, immediateClose: true });
  }
}

/*
 * Reports to the usage statistics how an import ended. Failures are sent directly with a message,
 * successes through withUsageClient together with figures about the added elements. Both describe
 * the file in the same way, through aboutRequest.
 */
import type { ElementRecord } from '@/canvas/model/record';
import type { EditorResource } from '@/io/import/editor-resource';
import { gtmImportFile, gtmImportLayerCount } from '@/platform/analytics/application-events';
import { withUsageClient } from '@/platform/analytics/usage-client';
import { basename } from '@/platform/files/file-names';
import type { OpenImageOptions } from './requests';

export const nameOf = (file: File | string) => (typeof file === 'string' ? basename(file) : file.name);
/**
 * 'Plan.SVG' gives 'svg', and a name without an extension gives an empty string.
 */
const extensionOf = (name: string) => /\.(\w+)$/.exec(name)?.[1]?.toLowerCase() ?? '';

/** How often each command occurs in the elements' paths. */
function countCommands(elements: readonly ElementRecord[]): Record<string, number> {
  const counts: Record<string, number> = {};
  // E is left out because it occurs in numbers such as 1e-5. Upper and lower case count together:
  // 'M0 0l5 5L9 9z' gives M 1, L 2 and Z 1.
  for (const { dPath } of elements)
    for (const [command] of String(dPath ?? '').matchAll(/[A-DF-Z]/gi))
      counts[command.toUpperCase()] = (counts[command.toUpperCase()] ?? 0) + 1;
  return counts;
}

const aboutRequest = ({ file, source = 'unknown', traceInfo }: OpenImageOptions) => {
  const name = nameOf(file);
  return { name, extension: extensionOf(name), source, traceInfo };
};

export const trackFailedImport = (request: OpenImageOptions, message: string): void =>
  gtmImportFile({ result: 'failed', message, ...aboutRequest(request) });

/** Large drawings take a while to count: only when asked. */
export const trackImport = (
  request: OpenImageOptions,
  { data }: EditorResource,
  added: readonly ElementRecord[],
): void =>
  withUsageClient(() => {
    // Closing a path adds no point, so Z is missing from both the counts and the total: M 1, L 3
    // and Z 1 make 4.
    const { Z: _closings, ...commands } = countCommands(added);
    const { file } = request;
    // An element without a layer tag is told apart by its layer colour.
    gtmImportLayerCount({
      layerCount: new Set(added.map(({ layerTag, layerColor }) => layerTag || layerColor)).size,
      originColors: [...new Set(added.flatMap(({ originColor }) => originColor ?? []))],
    });
    // Width, height and scale are sent only for data that has a content size, and the size in KB
    // only for a File, not for a path.
    gtmImportFile({
      result: 'success',
      ...aboutRequest(request),
      ...(data &&
        'contentWidth' in data && { width: data.contentWidth, height: data.contentHeight, scale: data.scale }),
      commandCounts: commands,
      elementCount: added.length,
      pointTotal: Object.values(commands).reduce((sum, count) => sum + count, 0),
      sizeInKB: file instanceof File ? Math.round(file.size / 1024) : undefined,
      ids: added.map(({ id }) => id?.slice(0, 6)).join(','),
      originId: data?.originId,
      originSource: data?.originSource,
    });
  });

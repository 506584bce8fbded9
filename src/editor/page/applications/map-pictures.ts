import { GTM_IMAGE_SOURCE } from '@/platform/analytics/sources';

const UNREADABLE = ['esp', 'pdf'];

/** As it stands there when it can’t be decoded: a "%" may stand for itself, or for a letter in an old code. */
function decodeName(name: string): string {
  try {
    return decodeURIComponent(name);
  } catch {
    return name;
  }
}

/** What the map site hands over, as the drawing takes it: drawings come last, so that they lie above the pictures. */
export function mapPictures(displays: readonly { url: string }[]) {
  const source = GTM_IMAGE_SOURCE.BRENNIC;
  const pictures = displays
    .filter(({ url }) => URL.canParse(url))
    .map(({ url }) => {
      // A signed address goes on behind the name.
      const name = decodeName(new URL(url).pathname.split('/').at(-1)!);
      const type = /\.(\w+)$/.exec(name)?.[1]?.toLowerCase() ?? '';
      return { url, source, traceInfo: { enter_source: source, image_type: type, url, name } };
    })
    .filter(({ traceInfo }) => !UNREADABLE.includes(traceInfo.image_type));
  const isDrawing = ({ traceInfo }: (typeof pictures)[number]) => traceInfo.image_type === 'svg';
  return [...pictures.filter(one => !isDrawing(one)), ...pictures.filter(isDrawing)];
}

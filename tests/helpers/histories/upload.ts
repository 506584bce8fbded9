import { world } from '@/host/devices/testing/virtual-network';
import type { Page } from './page';
import { story } from './story';

/** Sends a file over the network. It waits as long as the way is cut, and begins for nobody once more. */
export function upload(
  { computer: { host }, place }: Page,
  { url, path, onCancel }: { url: string; path: string; onCancel?: (stop: () => void) => void },
): Promise<unknown> {
  const { hostname: address, searchParams } = new URL(url);
  const name = searchParams.get('name')!;
  const { network } = world;
  const site = network.siteAt(address);
  const starts = site?.starts;
  return new Promise<unknown>((resolve, reject) => {
    let isOver = false;
    let left = name === 'frame.gcode' ? 100 : story.random.between(100, 3000);
    const fail = (reason: string) => {
      isOver = true;
      world.time.at(place, 1, () => reject(new Error(reason)));
    };
    onCancel?.(() => fail('canceled'));
    const answer = () =>
      network.leads(host, address)
        ? world.time.at(place, 2, () => resolve({ data: { code: 0 } }))
        : world.time.at(host, 300, answer);
    const goOn = () => {
      const now = network.siteAt(address);
      if (isOver) return;
      if (now && (now !== site || now.starts !== starts)) return fail('reset');
      if (!now || !network.leads(host, address)) return world.time.at(host, 300, goOn);
      if ((left -= 100) > 0) return world.time.at(host, 100, goOn);
      now.take(name, path);
      answer();
    };
    world.time.at(host, 2, goOn);
  });
}

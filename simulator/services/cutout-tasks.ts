/*
 * Plays the AI service that frees a subject from its background. A commit creates a task, repeated
 * status requests move it forward, and the finished task names an address at which the mask is
 * calculated from the picture. Tests can choose how new tasks end, and read which ones were
 * canceled or applied and which masks were handed in.
 */
import sharp from 'sharp';
import { Reply, ServiceFailure, type ServiceSimulator } from './server';

/** How different from the picture's border a pixel is that belongs to its subject: between these it does in part. */
const [LIKE, UNLIKE] = [24, 64];

/** What the AI service would answer for a subject before an even background: white where the subject is. */
async function findSubject(picture: Uint8Array): Promise<Uint8Array> {
  // Transparent areas become white first, so they count as background if the border is white too.
  // After that the bytes are plain colour values, `channels` for each pixel.
  const image = sharp(picture).flatten({ background: '#fff' }).toColourspace('srgb').raw();
  const { data, info } = await image.toBuffer({ resolveWithObject: true });
  const { width, height, channels } = info;
  const isBorder = (i: number) => i < width || i >= width * (height - 1) || i % width === 0 || i % width === width - 1;
  // The median of each colour along the border stands for the background. Unlike an average, it
  // hardly moves when the subject touches the edge in a few places.
  const border = [0, 1, 2].map(channel => {
    const values: number[] = [];
    for (let i = 0; i < width * height; i++) if (isBorder(i)) values.push(data[i * channels + channel]!);
    return values.sort((one, other) => one - other)[values.length >> 1]!;
  });
  const mask = Buffer.alloc(width * height);
  for (let i = 0; i < mask.length; i++) {
    // The colour that differs most decides, so a subject that stands out in blue alone is still
    // found.
    const difference = Math.max(...border.map((value, channel) => Math.abs(data[i * channels + channel]! - value)));
    // A difference up to 24 gives 0, from 64 on it gives 255, and between them it rises evenly: 44
    // gives (44 - 24) / 40 * 255 = 127.5, stored as 127. This keeps soft edges soft.
    mask[i] = Math.min(255, Math.max(0, ((difference - LIKE) / (UNLIKE - LIKE)) * 255));
  }
  return sharp(mask, { raw: { width, height, channels: 1 } })
    .png()
    .toBuffer();
}

/** Lets the stand-in free subjects from their background: a task waits, is worked on, and is done. */
export class CutoutTasks {
  /** How the next tasks end. */
  outcome: 'done' | 'error' | 'too many' = 'done';
  readonly canceled: string[] = [];
  readonly applied: string[] = [];
  readonly masks = new Map<string, { maskUrl: string; isEdited: boolean }>();
  readonly #tasks = new Map<string, { url: string; asked: number; outcome: string }>();

  constructor(simulator: ServiceSimulator) {
    const path = '/ai/v3/mindloom/task';
    simulator
      .on('POST', `${path}/commit`, ({ body }) => {
        if (body.scene !== 'AICutout') throw new ServiceFailure(404, 'no such tool');
        if (this.outcome === 'too many') throw new ServiceFailure(80110, 'too many tasks');
        // Tasks are never removed, so the size plus one is always a new id.
        const id = String(this.#tasks.size + 1);
        // The outcome is copied now, so changing it later affects only tasks committed after that.
        this.#tasks.set(id, { url: body.cutout_url, asked: 0, outcome: this.outcome });
        return { task_id: id };
      })
      .on('POST', `${path}/status`, ({ body }) =>
        (body.task_ids as string[]).map(id => {
          const task = this.#tasks.get(id);
          if (!task) throw new ServiceFailure(404, 'no such task');
          task.asked++;
          // Time doesn't matter, only the number of requests: the first answers status 1, the
          // second 2, and from the third on the task has ended.
          if (task.asked < 3) return { status: task.asked, estimated_duration: 3 };
          if (task.outcome === 'error') return { status: 4 };
          return { status: 6, result: [{ image_url: `${simulator.address}/ai/masks/${id}` }] };
        }),
      )
      .on('GET', '/ai/masks/:id', async (_, { id }) => {
        const picture = await fetch(this.#tasks.get(id!)!.url);
        return new Reply(await findSubject(new Uint8Array(await picture.arrayBuffer())), 'image/png');
      })
      .on('POST', `${path}/cancel`, ({ body }) => void this.canceled.push(body.task_id))
      .on('POST', `${path}/apply`, ({ body }) => void this.applied.push(body.task_id))
      .on('PUT', `${path}/cutout`, ({ body }) => {
        this.masks.set(body.task_id, { maskUrl: body.mask_url, isEdited: body.is_edit === 1 });
      });
  }
}

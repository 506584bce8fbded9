import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { compareVersion } from '../../src/protocol/versions';
import { Reply, ServiceFailure, type ServiceSimulator } from './server';

export interface SimulatedFile {
  name: string;
  content: Uint8Array | string;
  /** What the service announces instead of the true digest; an empty text for none. */
  md5?: string;
}

export interface SimulatedPackage {
  version: string;
  /** One file, or several below. */
  content?: Uint8Array | string;
  name?: string;
  files?: SimulatedFile[];
  /** 1 for one that nobody may put off. */
  advice?: number;
  /** What is new, by language. */
  description?: Record<string, string>;
  extra?: Record<string, unknown>;
}

/** Tells the newest version of a package to whoever has an older one, and hands its files out. */
export class Packages extends Map<string, SimulatedPackage> {
  /** Each folder here offers the package of its name: `package.json` describes it, all other files are its own. */
  folder = '';

  register(simulator: ServiceSimulator): void {
    simulator
      .family('packages', '/efficacy/v1/package')
      .family('downloads', '/packages/')
      .on('POST', '/efficacy/v1/package/version/latest', ({ body }) =>
        this.describe(simulator.address, body.contentId, body.contentVersion),
      )
      .on('POST', '/efficacy/v1/packages/version/latest', ({ body }) =>
        (body.packages as { id: string; contentVersion: string }[]).flatMap(({ id, contentVersion }) => {
          const found = this.describe(simulator.address, id, contentVersion);
          return found.contents.length > 0 ? [{ id, ...found }] : [];
        }),
      )
      .on('GET', '/packages/:id/:name', (_, { id, name }) => {
        const file = this.files(id).find(one => one.name === decodeURIComponent(name));
        if (!file) throw new ServiceFailure(404, 'no such package');
        return new Reply(file.content);
      });
  }

  override get(id: string): SimulatedPackage | undefined {
    const folder = path.join(this.folder, id);
    if (!this.folder || !/^[\w.-]+$/.test(id) || !existsSync(path.join(folder, 'package.json'))) return super.get(id);
    const files = readdirSync(folder)
      .filter(name => name !== 'package.json')
      .map(name => ({ name, content: readFileSync(path.join(folder, name)) }));
    const record = JSON.parse(readFileSync(path.join(folder, 'package.json'), 'utf8')) as SimulatedPackage;
    return { files, ...record };
  }

  private files(id: string): SimulatedFile[] {
    const { files, content, name = `${id}.zip` } = this.get(id) ?? {};
    return files ?? (content === undefined ? [] : [{ name, content }]);
  }

  private describe(address: string, id: string, contentVersion?: string) {
    const { version = '0.0.0', advice, description, extra } = this.get(id) ?? {};
    const isNewer = compareVersion(version, contentVersion || '0.0.0') > 0;
    const contents = (isNewer ? this.files(id) : []).map(({ name, content, md5 }) => ({
      name,
      url: `${address}/packages/${id}/${encodeURIComponent(name)}`,
      md5: md5 ?? createHash('md5').update(content).digest('hex'),
      fileSize: Buffer.byteLength(content),
    }));
    return { version, advice, description, extra, contents };
  }
}

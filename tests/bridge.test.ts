/*
 * Starts the application once, opens a project, and calls the interfaces its page offers (HxApi,
 * kvq, $rpcClient) from inside that page. Functions given to evaluate run in the page and can't
 * reach the variables around them, so values such as a port go in as arguments. Only plain data
 * comes back, which is why errors are reduced to their message or name. The expectations run in
 * Node, partly against the same files on disk. The tests share one data folder and, for machines,
 * one HTTP server with its list of requests, so their order matters in places.
 */
import { createServer, type Server } from 'node:http';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import type { Frame } from 'puppeteer-core';
import sharp from 'sharp';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { App } from './app';

let app: App;
let page: Frame;
/**
 * Relative names given to the page's file functions end up in this folder too, so "task/a.txt"
 * there and data('task/a.txt') here are the same file.
 */
const data = (name: string) => join(app.dataFolder, 'kvx', name);
/**
 * Joining ".." to the file's path drops its last part, which gives the folder to create first;
 * writeFileSync would fail without it.
 */
const put = (name: string, content: string | Buffer) => {
  mkdirSync(join(data(name), '..'), { recursive: true });
  writeFileSync(data(name), content);
};

beforeAll(async () => {
  app = await App.start();
  page = await app.openProject();
});
afterAll(() => app.close());

describe('files', () => {
  it('are written, read and listed at once or in time', async () => {
    // The properties of the returned object are evaluated from top to bottom, each await before
    // the next. So the names and the checksum are taken while a.txt still exists, and the last
    // rename starts from d.txt, which the one before it made.
    const result = await page.evaluate(async () => {
      const { fileHelper, fs, path, appDataPath } = HxApi;
      const folder = path.join(appDataPath, 'notes');
      fs.writeFileSync(path.join(folder, 'a.txt'), 'grün');
      // 0 and 255 show that bytes aren't treated as text: 255 can't occur in UTF-8 and would come
      // back changed.
      await fileHelper.write(path.join(folder, 'b.bin'), new Uint8Array([0, 255, 7]));
      await fileHelper.writeBlob(path.join(folder, 'c.json'), new Blob(['{"x":1}']));
      // The four bytes come back as a data URL: 1, 2, 3, 4 is AQIDBA== in base64, and the type of
      // the blob becomes its prefix.
      const picture = new Blob([new Uint8Array([1, 2, 3, 4])], { type: 'image/png' });
      await fileHelper.writePictureText('notes/picture', picture);
      return {
        picture: await fileHelper.read2JSON(path.join(folder, 'picture')),
        names: fs.readdirSync(folder),
        text: fs.readFileSync(path.join(folder, 'a.txt'), 'utf8'),
        bytes: [...(await fileHelper.read(path.join(folder, 'b.bin')))],
        json: await fileHelper.read2JSON(path.join(folder, 'c.json')),
        size: (await fs.stat(path.join(folder, 'a.txt'))).size,
        missing: await fileHelper.read(path.join(folder, 'x')).catch((reason: unknown) => reason),
        outside: await fileHelper.readGcode('../config.json').catch((error: Error) => error.message),
        md5: await fileHelper.calculateMd5(path.join(folder, 'a.txt')),
        renamed: await fileHelper.rename(path.join(folder, 'a.txt'), 'd'),
        moved: await fileHelper.rename(path.join(folder, 'd.txt'), '../d').catch((error: Error) => error.message),
      };
    });
    // The size is 5 for four letters, as "ü" takes two bytes in UTF-8. A missing file rejects with
    // a bare string, the refused paths with an Error. Renaming to "d" keeps the extension, which
    // gives d.txt.
    expect(result).toEqual({
      picture: 'data:image/png;base64,AQIDBA==',
      names: ['a.txt', 'b.bin', 'c.json', 'picture'],
      text: 'grün',
      bytes: [0, 255, 7],
      json: { x: 1 },
      size: 5,
      missing: 'file is not exists.',
      outside: 'The path "../config.json" leaves its folder.',
      md5: '7b934a60ddc07b8f5b1134c03430bba6',
      renamed: data('notes/d.txt'),
      moved: '"../d" can\'t be the name of a file.',
    });
  });

  it('of G-code grow piece by piece until their end', async () => {
    const result = await page.evaluate(async () => {
      const { fileHelper } = HxApi;
      // Empty content without the end mark answers with the path alone; the call with true answers
      // with path and size.
      const empty = await fileHelper.writeGCode('task/a.txt', '');
      // The three pieces are sent without waiting for each other, and must still be appended in
      // the order of the calls. Each has 6 bytes, hence the size of 18.
      await Promise.all(['M6 T1\n', 'G1 X1\n', 'G1 X2\n'].map(piece => fileHelper.writeGCode('task/a.txt', piece)));
      const end = await fileHelper.writeGCode('task/a.txt', '', true);
      await fileHelper.writeGCode('task/b.txt', 'M6 T2');
      await fileHelper.combineFiles(['task/a.txt', 'task/b.txt'], 'task/all.txt');
      const lines: string[] = [];
      await fileHelper.readLineByLine(`${HxApi.appDataPath}/task/all.txt`, line => lines.push(line));
      return { empty, end, lines };
    });
    // In the combined text the M6 at the very start is gone, which leaves " T1", while the one
    // that begins the second file stays.
    expect(result).toEqual({
      empty: data('task/a.txt'),
      end: { fileName: data('task/a.txt'), size: 18 },
      lines: [' T1', 'G1 X1', 'G1 X2', 'M6 T2'],
    });
  });

  it('go into archives and out again', async () => {
    const names = await page.evaluate(async () => {
      const { fileHelper, fs, path, appDataPath } = HxApi;
      const at = (name: string) => path.join(appDataPath, name);
      await fileHelper.exactWriteFile('pack/in/a.txt', 'a');
      await fileHelper.exactWriteFile('pack/in/b.txt', 'b');
      await fileHelper.zipDir('pack/in', 'pack/Out.zip');
      // unzipFile answers with the folder it filled. The two files lie directly in it, so the
      // archive doesn't contain the folder "in" itself.
      const unzipped = fs.readdirSync(await fileHelper.unzipFile(at('pack/Out.zip')));
      // Nothing is awaited here, and the next line already lists the archive, so it has to be
      // complete when the call returns.
      fileHelper.createTarFile(['a.txt', 'b.txt'], 'pack/in', 'pack/x.tar');
      const entries = await fileHelper.listTarFile(at('pack/x.tar'));
      // The last argument decides by name which entries are written: a.txt is in the archive but
      // not in the folder.
      await fileHelper.extractTarFile(at('pack/x.tar'), at('pack/tar'), true, name => name === 'b.txt');
      return [unzipped, entries.map(entry => entry.path), fs.readdirSync(at('pack/tar'))];
    });
    expect(names).toEqual([['a.txt', 'b.txt'], ['a.txt', 'b.txt'], ['b.txt']]);
  });
});

describe('pictures', () => {
  it('come in a size that the canvas holds', async () => {
    const picture = { create: { width: 500, height: 400, channels: 3, background: '#c08040' } } as const;
    const withExif = sharp(picture).withExif({ IFD0: { Artist: 'Ada' } });
    put('large.jpg', await withExif.jpeg({ chromaSubsampling: '4:4:4' }).toBuffer());
    const result = await page.evaluate(async () => {
      // 500 × 400 is 200,000 pixels, four times the permitted area. Halving both sides gives 250 ×
      // 200, exactly 50,000, with the proportions kept.
      const { meta, image, exifData } = await HxApi.imageOptimize(`${HxApi.appDataPath}/large.jpg`, {
        maxArea: 50_000,
      });
      // Decoding the returned bytes proves that the picture itself was made smaller, and not just
      // the numbers in meta.
      const bitmap = await createImageBitmap(new Blob([image]));
      const { width, height, oWidth, oHeight, format } = meta;
      return {
        width,
        height,
        oWidth,
        oHeight,
        format,
        shown: [bitmap.width, bitmap.height],
        artist: exifData.Image.Artist,
      };
    });
    expect(result).toEqual({
      width: 250,
      height: 200,
      oWidth: 500,
      oHeight: 400,
      format: 'jpeg',
      shown: [250, 200],
      artist: 'Ada',
    });
  });

  it('are saved from pixels, and drawings get smaller', async () => {
    const svg = await page.evaluate(async () => {
      // With an alpha of 4, a detour over premultiplied pixels would round the colours 1, 2 and 3
      // down to 0. Getting all four values back means they were stored as given.
      await HxApi.fileHelper.writeData('p/a.png', new Uint8ClampedArray([1, 2, 3, 4]), { width: 1, height: 1 });
      return HxApi.svgOptimize(
        '<svg><!-- x --><g id="a" style="fill:red"><rect class="c" width="5" height="5"/></g></svg>',
      );
    });
    expect([...(await sharp(data('p/a.png')).raw().toBuffer())]).toEqual([1, 2, 3, 4]);
    // The comment, the group, the id and the class are gone, and the rectangle has become a path.
    // The fill may be missing or spelled in another way.
    expect(svg.data).toMatch(/^<svg><path (fill="[^"]+" )?d="M0 0h5v5H0z"\/><\/svg>$/);
  });
});

describe('G-code', () => {
  /** A photo of so many pixels a side. */
  const putJob = async (side: number, repeat = 1) => {
    // Buffer.from makes zeros of the given length, and map fills them by position: 0, 138, 25, 163
    // and so on, at most 250. The picture looks like noise but is the same in every run.
    const noise = Buffer.from({ length: side * side * 3 } as ArrayLike<number>).map((_, at) => (at * 7919) % 251);
    const photo = sharp(noise, { raw: { width: side, height: side, channels: 3 } });
    put('task/job/a.png', await photo.png().toBuffer());
    const element = { layer_id: 1, type: 'Bitmap', filename: 'a.png', x: 0, y: 0, cWidth: side, cHeight: side };
    // An inch has 25.4 mm, so this resolution means one dot per millimetre.
    const settings = { dpi: [25.4], power: 50, speed: 6000, repeat };
    put('task/job/manifest.json', JSON.stringify({ elements: [{ ...element, ...settings }] }));
  };

  it('is computed from a job folder', async () => {
    await putJob(4);
    const result = await page.evaluate(() => kvq.genGCode({ inputDir: 'task/job', outputFile: 'task/gcode.txt' }));
    const text = readFileSync(data('task/gcode.txt'), 'utf8');
    // fileSize counts bytes and text.length counts characters; they agree as long as the G-code is
    // plain ASCII.
    expect(result).toMatchObject({ code: 0, gcode: data('task/gcode.txt'), msg: 'success', fileSize: text.length });
    // The first move has S0, and the speed of the settings returns as F6000. [^] also matches line
    // breaks, so the pattern spans the whole text up to its end mark.
    expect(text).toMatch(/^# gc=.*\n# blockConfig=.*\nG90\nG0X0Y0?\.5S0\nG1.*F6000S\d+\n[^]*# END\n$/);
  });

  it('stops when it is cancelled, and starts again when it may', async () => {
    // 250,000 pixels repeated 100,000 times keep the computation busy well beyond the second after
    // which it is cancelled.
    await putJob(500, 100_000);
    const request = { inputDir: 'task/job', outputFile: 'task/gcode.txt' };
    const result = await page.evaluate(async request => {
      // Both outcomes are turned into a string at once. Otherwise the rejection would arrive while
      // the kill is still awaited, with nobody handling it.
      const running = kvq.genGCode(request).then(
        () => 'done',
        (error: Error) => error.message,
      );
      await new Promise(done => setTimeout(done, 1000));
      await kvq.killGcodeGenerate();
      // After a kill, new requests aren't queued or rejected: they resolve with code -1 until
      // activeGcodeGenerate is called.
      const refused = await kvq.genGCode(request);
      kvq.activeGcodeGenerate();
      return { running: await running, refused };
    }, request);
    expect(result).toEqual({ running: 'The computation was stopped.', refused: { code: -1, msg: 'fail' } });
    // The test before wrote its result to this same path, so the old file has to be gone as well.
    expect(existsSync(data('task/gcode.txt'))).toBe(false);
    await putJob(2);
    expect(await page.evaluate(request => kvq.genGCode(request), request)).toMatchObject({ code: 0 });
  });

  it('is told apart from what this application can’t compute', async () => {
    const message = await page.evaluate(() => kvq.kvqHandle('MissingSync').catch((error: Error) => error.message));
    expect(message).toBe("'MissingSync' is not in kvq.");
    const png = { type: 'image/png' };
    // The function may answer with null or undefined; ?? makes one visible value of both.
    const mockup = await page.evaluate(async png => {
      const image = new Blob(['x'], png);
      return (
        (await kvq.execMockupImgProcessing({ modelImg: image, displacementImg: image, sceneImg: image })) ?? 'nothing'
      );
    }, png);
    expect(mockup).toBe('nothing');
  });
});

describe('machines', () => {
  it('are looked for, and so far none is found', async () => {
    const result = await page.evaluate(async () => {
      const { deviceService } = HxApi;
      const ignore = () => {};
      // usbList and net.list answer with the reqId they were given, not with machines; those would
      // go to the callback. The last check expects that no device exists at this path.
      return {
        discovered: await $rpcClient.invoke('discover', { type: 'usb', eventKey: 'x' }),
        usb: await deviceService.usbList({ callback: ignore, reqId: 5 }),
        net: await deviceService.net.list({ callback: ignore, reqId: 6 }),
        open: deviceService.getConnectList(),
        port: await deviceService.getById('/dev/ttyUSB0', []).catch((error: Error) => error.message),
      };
    });
    expect(result).toEqual({ discovered: [], usb: 5, net: 6, open: [], port: expect.stringContaining('No such file') });
  });

  let server: Server;
  let port: number;
  // Filled in the order of arrival and never emptied. Tests look at the first or the last entry,
  // so a new test that sends requests has to go after those that count on received[0].
  const received: { method?: string; url?: string; body: string; length: number }[] = [];
  beforeAll(async () => {
    server = createServer(async (request, response) => {
      let body = '';
      for await (const chunk of request) body += String(chunk);
      // Nine bytes are announced, one is sent, and the answer never ends: such a request lasts
      // until the client gives up. It returns before the list is filled, so it leaves no entry.
      if (request.url === '/slow') return void response.writeHead(200, { 'content-length': 9 }).write('a');
      received.push({
        method: request.method,
        url: request.url,
        body,
        length: Number(request.headers['content-length']),
      });
      response.end(
        JSON.stringify({
          code: request.url?.startsWith('/fail') || request.url === '/device/machineInfo' ? 1 : 0,
          data: 'ok',
        }),
      );
    });
    // Port 0 lets the system pick a free one, which address() can tell only once the server
    // listens.
    await new Promise<void>(done => server.listen(0, '127.0.0.1', done));
    ({ port } = server.address() as AddressInfo);
  });
  afterAll(() => {
    // close() waits for open connections, and the answers to /slow would never end by themselves.
    server.closeAllConnections();
    server.close();
  });

  it('are asked over HTTP without the page’s limits', async () => {
    const result = await page.evaluate(async port => {
      const entries = [
        {
          name: 'status',
          url: '/status',
          port,
          params: { a: 1 },
          transformResult: (text: string) => text.toUpperCase(),
        },
        { name: 'fail', url: '/fail', port },
        { name: 'info', url: '/device/machineInfo', port },
        { name: 'uploadGcode', url: '/cnc/data', type: 'post', port },
        { name: 'many', port, list: [{ url: '/1' }, { url: '/fail' }] },
      ];
      // The parser makes a method of each entry's name. Code 0 resolves with the data alone and
      // code 1 rejects with the whole answer, but /device/machineInfo resolves with the whole
      // answer even then. In a list, a failed request becomes null and the others keep their
      // results.
      const api = HxApi.apiParser('127.0.0.1', entries);
      return {
        status: await api.status({ params: { b: 'x y' } }),
        fail: await api.fail().catch((answer: unknown) => answer),
        info: await api.info(),
        many: await api.many(),
        upload: await api.uploadGcode({ data: { gcode: 'G1 ü' } }),
        where: await api.status({ method: 'info' }).then(({ baseUrl }) => baseUrl),
      };
    }, port);
    expect(result).toEqual({
      status: 'OK',
      fail: { code: 1, data: 'ok' },
      info: { code: 1, data: 'ok' },
      many: ['ok', null],
      upload: 'ok',
      where: `http://127.0.0.1:${port}`,
    });
    // The parameters of the entry and of the call are merged, and the space is encoded as a plus.
    expect(received[0]).toMatchObject({ method: 'GET', url: '/status?a=1&b=x+y' });
    // The call with method "info" came later, but the upload is still the last entry: asking for
    // the address sends no request.
    const upload = received.at(-1)!;
    expect(upload.body).toContain('name="tmp.gcode"');
    // The announced length must count bytes: "ü" has two, so counting characters would give one
    // too few.
    expect(upload.length).toBe(Buffer.byteLength(upload.body));
  });

  it('and services send files, which can be cancelled', async () => {
    const result = await page.evaluate(async port => {
      const folder = `${HxApi.appDataPath}/downloads`;
      const { downloadFile } = HxApi.fileHelper;
      const base = `http://127.0.0.1:${port}`;
      // The name of the file comes from the address, without its query and with %20 decoded.
      const file = await downloadFile(`${base}/a/models%201.zip?x=1`, { pathToSave: folder });
      const cancelled = downloadFile(`${base}/slow`, {
        pathToSave: folder,
        onCancel: cancel => setTimeout(cancel, 100),
      });
      // The folder is read only after the cancelled download has settled, so a partly written file
      // would show up here.
      return [file, await cancelled.catch((error: Error) => error.message), HxApi.fs.readdirSync(folder)];
    }, port);
    expect(result).toEqual([data('downloads/models 1.zip'), 'canceled', ['models 1.zip']]);
  });

  it('get G-code files with progress', async () => {
    put('task/up.txt', 'G1 X1\n'.repeat(50_000));
    const result = await page.evaluate(async port => {
      const steps: number[] = [];
      const url = `http://127.0.0.1:${port}/up`;
      // Progress is a fraction that ends at 1. The file goes out as it is, without a form around
      // it: 50,000 lines of 6 bytes make the 300,000 that arrive.
      const { status } = await HxApi.uploadGcode({ url, path: 'task/up.txt', onProgress: step => steps.push(step) });
      return { status, last: steps.at(-1) };
    }, port);
    expect(result).toEqual({ status: 200, last: 1 });
    expect(received.at(-1)!.length).toBe(300_000);
  });

  it('get nothing when the upload is cancelled at once', async () => {
    put('task/up.txt', 'G1 X1\n');
    const result = await page.evaluate(port => {
      const url = `http://127.0.0.1:${port}/slow`;
      // cancel is called while it is being handed over, before anything could be sent.
      return HxApi.uploadGcode({ url, path: 'task/up.txt', onCancel: cancel => cancel() }).catch(error => error.name);
    }, port);
    expect(result).toBe('AbortError');
  });
});

it('keeps one id for the installation', async () => {
  const bar = await app.view('common');
  // Both pages ask at the same moment, so neither may make an id of its own. The pattern is that
  // of a random UUID, whose third group begins with 4.
  const ids = await Promise.all([page, bar].map(view => view.evaluate(() => HxApi.getMacAddress())));
  expect(ids[0]).toMatch(/^[\da-f]{8}-[\da-f]{4}-4/);
  expect(ids[1]).toBe(ids[0]);
});

it('tells about the computer', async () => {
  const facts = await page.evaluate(async () => {
    const { total } = await HxApi.getDiskInfo(HxApi.appDataPath);
    const { memory, isWebGLSupported } = await HxApi.getOsInfo();
    const fonts = await HxApi.getFontPaths();
    // The values differ between computers, so only their plausibility is compared.
    return {
      total: total > 0,
      memory: memory > 0,
      isWebGLSupported,
      fonts: fonts.every(font => /\.(ttf|otf|ttc|woff2?)$/i.test(font)),
    };
  });
  expect(facts).toEqual({ total: true, memory: true, isWebGLSupported: true, fonts: true });
});

it('writes into the log of the host', async () => {
  const log = await page.evaluate(async () => {
    const { logger, fs } = HxApi;
    logger.emit('info', 'a line of the page', { x: 1 });
    const path = await logger.path();
    const end = Date.now() + 60_000;
    // emit gives nothing to wait for, so the file is read again until the line appears. After a
    // minute the loop ends anyway, and the expectation below fails showing the log.
    while (!fs.readFileSync(path, 'utf8').includes('a line of the page') && Date.now() < end) {
      await new Promise(done => setTimeout(done, 50));
    }
    return { text: fs.readFileSync(path, 'utf8'), size: await logger.size(), level: logger.getLevel() };
  });
  expect(log.text).toMatch(/^\[\d{4}-\d\d-\d\d \d\d:\d\d:\d\d\.\d+\].*project-web.*a line of the page/m);
  expect(log.size).toBeGreaterThan(0);
  expect(log.level).toBeTruthy();
});

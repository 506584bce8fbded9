import type { ComputationRequest } from '@/protocol/host-channels';
import type { MockupImages, MockupRequest, NativeModule, PathEntry, SmartFillRequest } from './types';
import { readText } from './files/file-system';
import { host } from './host-operations';
import { log } from './logger';
import { absolute, dataPath, path as paths } from './paths';
import { invoke } from './transport';

const randomId = () => String(Math.random());

const call = <Answer>(method: string, payload: ComputationRequest['payload'], id = randomId()) =>
  invoke('KVQ_RPC', { id, method, payload }) as Promise<Answer>;

const pathsToMap = (entries: PathEntry[] = []) =>
  Object.fromEntries(
    entries.map(({ attributeName, value, isAbsolutePath = false }) => [attributeName, absolute(value, isAbsolutePath)]),
  );

let mayGenerate = true;

const execFxAlgorithmAction: NativeModule['execFxAlgorithmAction'] = async (mode, data, sourceName, resultName) => {
  const [source, result] = [sourceName, resultName].map(name => paths.join('task', `${name}.txt`)) as [string, string];
  const [srcPath, dstPath] = [dataPath(source), dataPath(result)];
  await host.write(srcPath, JSON.stringify(data));
  try {
    const { id } = (data ?? {}) as { id?: unknown };
    await call('execFxAlgorithmAction', { srcPath, dstPath, mode }, id === undefined ? undefined : String(id));
    const answer = JSON.parse(await readText(dstPath));
    log.info('【execTangentLineAction】', source, result);
    return answer;
  } catch (error) {
    log.error('【execTangentLineAction】 error', error);
    return null;
  } finally {
    await Promise.allSettled([host.remove(srcPath), host.remove(dstPath)]);
  }
};

const localTime = () => {
  const now = new Date();
  const join = (...parts: number[]) => parts.map(part => String(part).padStart(2, '0')).join('-');
  const day = join(now.getFullYear(), now.getMonth() + 1, now.getDate());
  return `${day}-T-${join(now.getHours(), now.getMinutes(), now.getSeconds())}`;
};

const execMockupImgProcessing = async (request: MockupRequest): Promise<MockupImages | undefined> => {
  const { modelImg, displacementImg, sceneImg, isDebug } = request;
  // Each call has a folder of its own, so that two at once don't take each other's pictures.
  const folder = dataPath(paths.join('mockup', isDebug ? localTime() : crypto.randomUUID()));
  const file = (name: string) => paths.join(folder, `${name}.png`);
  const isShared = displacementImg === modelImg;
  try {
    const save = async (name: string, image: Blob) => host.write(file(name), await image.arrayBuffer());
    await Promise.all([
      save('in-model', modelImg),
      isShared ? undefined : save('in-displacement', displacementImg),
      save('in-scene', sceneImg),
    ]);
    const payload = {
      masterImgIn: file('in-model'),
      noSuspendersImgIn: file(isShared ? 'in-model' : 'in-displacement'),
      maskImageIn: file('in-scene'),
      grayImgOut: file('out-displacement'),
      masterImgOut: file('out-model'),
      lightImgOut: file('out-light'),
      isImwrite: false,
    };
    const answer = (await invoke('KVX_RPC_MOCKUP', { id: randomId(), payload })) as { res: unknown } | -1 | undefined;
    if (!answer || answer === -1) return undefined;
    const [displacement, light] = await Promise.all([host.read(payload.grayImgOut), host.read(payload.lightImgOut)]);
    return { displacement, light, mastValue: answer.res };
  } catch (error) {
    log.error('execMockupImgProcessing error', error);
    return undefined;
  } finally {
    if (!isDebug) await host.remove(folder).catch(() => {});
  }
};

export const nativeModule: NativeModule = {
  genGCode: async payload => {
    if (!mayGenerate) return { code: -1, msg: 'fail' };
    const { inputDir, outputFile } = payload;
    const files = { inputDir: dataPath(inputDir), outputFile: dataPath(outputFile) };
    return call('genGCode', { ...payload, ...files }, outputFile);
  },
  killGcodeGenerate: () => {
    mayGenerate = false;
    return invoke('KVQ_RPC_KILL');
  },
  activeGcodeGenerate: () => {
    mayGenerate = true;
  },
  kvqHandle: async (action, { paths: entries, ...params } = {}, killTime) =>
    call('kvqHandle', { action, payload: { ...params, ...pathsToMap(entries) }, killTime }),
  smartFill: <Result>({ uniqueId, funcName, shouldDestroy = true, payload = {} }: SmartFillRequest) =>
    invoke('SMART_FILL', {
      id: uniqueId,
      method: 'kvqHandle',
      payload: { action: funcName, shouldDestroy, payload: pathsToMap(payload.paths) },
    }) as Promise<Result>,
  inkJetMdb: async params => {
    const [inputDir, outputDir] = [dataPath(params.inputDir), dataPath(params.outputDir)];
    await host.emptyFolder(outputDir);
    const payload = { ...params, inputDir, outputDir };
    return call('kvqHandle', { action: 'inkJetMbdSync', payload }, params.outputDir);
  },
  kerf: async ({ kerfData, dstDir }) => call('kerf', { data: kerfData, dstDir: dataPath(dstDir) }),
  sliceImage: async (sliceNumber, inputPath, outputPath, fileName) =>
    call('sliceImage', {
      inputPath: dataPath(inputPath),
      outputPath: dataPath(outputPath),
      sliceNumber,
      _filename: fileName,
    }),
  FxModifGraph: async ({ srcPath, dstPath, ...rest }, data, killTime) => {
    const files = { srcPath: dataPath(srcPath), ...(dstPath ? { dstPath: dataPath(dstPath) } : {}) };
    await Promise.all(Object.values(files).map(file => host.remove(file)));
    await host.write(files.srcPath, JSON.stringify(data));
    return call('FxModifGraph', { ...files, ...rest, killTime });
  },
  killSomeWorker: ids => invoke('KVQ_RPC_KILL', ids),
  execFxAlgorithmAction,
  execMockupImgProcessing,
};

/** Programs that run in Node.js: file below `dist/` (without ending) and its source. */
export const nodePrograms = {
  'host/main': 'src/host/main.ts',
  'host/begin': 'src/host/begin.ts',
  'host/find-browser': 'src/host/shell/find-browser.ts',
  'host/files': 'src/host/files/files.ts',
  'host/file.worker': 'src/host/files/workers/file.worker.ts',
  'host/handle.worker': 'src/host/files/workers/handle.worker.ts',
  'host/layerByHSL.worker': 'src/host/files/workers/layerByHSL.worker.ts',
  'host/discover': 'src/host/devices/processes/discover.ts',
  'host/discovery': 'src/host/devices/processes/discovery.ts',
  'host/socket': 'src/host/devices/processes/socket.ts',
  'host/usb-detect': 'src/host/devices/processes/usb-detect.ts',
  'host/online-status': 'src/host/online/online-status.ts',
  'compute/kvq-worker': 'src/compute/worker.ts',
  'resources/@qarro/kvx_cpp_module/kvx_cpp_module': 'src/compute/index.ts',
};

/** What comes first in a page: in every view, and where that is none of ours. */
export const firstScripts = { bridge: 'src/bridge/index.ts', guard: 'src/bridge/guard.ts' };

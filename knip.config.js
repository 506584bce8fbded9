import { firstScripts, nodePrograms } from './scripts/entries.mjs';

// What nothing calls: `npm run check unused` tells it. Only the product counts, so what only tests call is told as well.

const product = paths => paths.map(path => `${path}!`);

export default {
  entry: product([
    'src/pages/*/main.ts',
    ...Object.values(nodePrograms),
    ...Object.values(firstScripts),
    'extensions/*/index.ts',
    'simulator/*/main.ts',
    'scripts/{start,build}.mjs',
    // The build puts the texts of the agreement into its page.
    'src/pages/agreement/markup.ts',
  ]),
  project: product(['{src,extensions,simulator}/**/*.{ts,vue}', '!**/testing/**', '!**/*.test-helper.ts']),
  paths: { '@/*': ['./src/*'] },
  include: ['files', 'dependencies', 'unlisted', 'unresolved', 'exports'],
  ignoreExportsUsedInFile: true,
  ignoreIssues: {
    // `useEditorStore` joins all that stands in these files.
    'src/project/stores/editor/*.ts': ['exports'],
  },
  // What nothing here calls and stays, like the exports in `scripts/known-names.mjs`.
  ignoreFiles: [
    'src/canvas/model/plugin-messenger.ts',
    'src/canvas/tools/view/button-group.ts',
    'src/geometry/overlapping-intervals.ts',
    'src/geometry/scanline-spans.ts',
    'src/imaging/posterize.ts',
    'src/processing/panel/placeholder.vue',
    'src/project/components/tooltip-icon.vue',
    'src/ui/page/use-multiple-element-hover.ts',
    'src/workers/machine-socket{,-worker}.ts',
  ],
};

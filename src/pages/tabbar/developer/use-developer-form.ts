import { useMessage } from 'naive-ui';
import { computed, reactive } from 'vue';
import { isInBrowser } from '@/platform/bridge';
import { getJsonFromLocalStorage } from '@/platform/settings';
import type { KvxFormEntry } from '@/ui';
import { useFilterLogStore } from '../log-filter/filter-log-store';
import { clearCopies } from './clear-copies';
import { materialExports } from './export-materials';
import { documentTip } from './document-tip';

const SHOW_OR_HIDE = [
  { label: '显示', value: '1' },
  { label: '隐藏', value: '0' },
];

/** Texts as they are stored; numbers and switches as JSON. */
const readState = () => ({
  WATERMARK: localStorage.getItem('WATERMARK') ?? '',
  testEnv: localStorage.getItem('testEnv') ?? '',
  EXT_SELECTOR: localStorage.getItem('EXT_SELECTOR') ?? '',
  overrideConsole: getJsonFromLocalStorage<boolean>('overrideConsole') ?? false,
  loggerMaxLen: getJsonFromLocalStorage<number>('loggerMaxLen') ?? 10,
  OPERATION_STACK_SHOW: localStorage.getItem('OPERATION_STACK_SHOW') ?? '0',
  ReduceGraphicsGeometryMemory: localStorage.getItem('ReduceGraphicsGeometryMemory') ?? '',
  CLOUD_QUEUE_SHOW: localStorage.getItem('CLOUD_QUEUE_SHOW') ?? '0',
  ACTIVE_LOCAL_DEVICE_IPS_CACHE: getJsonFromLocalStorage<boolean>('ACTIVE_LOCAL_DEVICE_IPS_CACHE') ?? false,
});

export function useDeveloperForm() {
  const state = reactive(readState());
  const filter = useFilterLogStore();
  const messages = useMessage();
  const hidden = isInBrowser;

  const entries = computed((): KvxFormEntry[] => [
    { id: 'WATERMARK', type: 'input', label: '水印', value: state.WATERMARK },
    {
      id: 'testEnv',
      type: 'radioGroup',
      value: state.testEnv,
      label: '环境: (passport, 加工材料数据)，重启软件后生效',
      attrs: {
        options: [
          { label: '正式', value: '' },
          { label: '测试', value: 'test' },
          { label: '测试(美服)', value: 'test_us' },
          { label: '开发', value: 'dev' },
        ],
      },
    },
    {
      id: 'EXT_SELECTOR',
      type: 'radioGroup',
      label: '显示设备选择',
      value: state.EXT_SELECTOR,
      attrs: {
        options: [
          { label: '隐藏', value: '' },
          { label: '显示', value: 'show' },
        ],
      },
    },
    { id: 'exportMaterialData', type: 'group', label: '导出加工材料数据', children: materialExports },
    {
      id: 'builder',
      type: 'group',
      label: 'builder配置',
      hidden,
      spaceProps: { vertical: true, align: 'start' },
      children: [
        { id: 'overrideConsole', type: 'switch', label: '日志存都进builder', value: state.overrideConsole },
        { id: 'loggerMaxLen', type: 'number', label: '日志MaxCount(默认10)', value: state.loggerMaxLen },
      ],
    },
    {
      id: 'OPERATION_STACK_SHOW',
      type: 'radioGroup',
      label: '操作栈弹窗',
      value: state.OPERATION_STACK_SHOW,
      attrs: { options: SHOW_OR_HIDE },
    },
    {
      id: 'ReduceGraphicsGeometryMemory',
      type: 'radioGroup',
      label: '减少GraphicsGeometry内存',
      value: state.ReduceGraphicsGeometryMemory,
      attrs: {
        options: [
          { label: '关闭', value: 'false' },
          { label: '启用', value: 'true' },
        ],
      },
    },
    {
      id: 'CLOUD_QUEUE_SHOW',
      type: 'radioGroup',
      label: '云同步队列弹窗',
      value: state.CLOUD_QUEUE_SHOW,
      attrs: { options: SHOW_OR_HIDE },
    },
    {
      id: 'ACTIVE_LOCAL_DEVICE_IPS_CACHE',
      type: 'switch',
      label: '开启ip连接记录',
      value: state.ACTIVE_LOCAL_DEVICE_IPS_CACHE,
      tips: documentTip('生产开启后可在ip连接tab页使用历史记录'),
    },
    {
      id: 'clearCopies',
      type: 'group',
      label: '🔥云存储 IndexedDB 数据🔥',
      tips: '注意⚠️：请先关闭所有项目 tab 页面，再执行此操作',
      children: [
        {
          id: 'clearCopiesButton',
          type: 'button',
          label: '清除数据库所有数据',
          attrs: { onClick: () => clearCopies(messages) },
        },
      ],
    },
    {
      id: 'ENABLE_LOG_FILTER_MODAL',
      type: 'switch',
      label: '显示日志过滤弹窗',
      value: filter.enable,
      tips: documentTip('开启后，kvx左上角有日志过滤弹窗的icon'),
    },
  ]);

  function change(value: unknown, { id }: { id?: string }): void {
    if (id === 'ENABLE_LOG_FILTER_MODAL') filter.enable = Boolean(value);
    else if (id && Object.hasOwn(state, id)) Object.assign(state, { [id]: value });
  }

  /** What is switched off leaves no trace in page storage. */
  function save(): void {
    for (const [key, value] of Object.entries(state)) {
      if (value) localStorage.setItem(key, String(value));
      else localStorage.removeItem(key);
    }
  }

  return { entries, change, save };
}

import { NConfigProvider } from 'naive-ui';
import { createApp, h } from 'vue';
import { themeOverrides } from '../theme';
import { createModalApi } from './modal-api';
import ModalProvider from './modal-provider.vue';
import type { ModalApi } from './types';

/** A modal API for code whose page has no modal provider. */
export function createDiscreteModalApi(): ModalApi {
  const api = createModalApi();
  const host = document.createElement('div');
  document.body.appendChild(host);
  createApp({
    render: () => h(NConfigProvider, { themeOverrides, abstract: true }, { default: () => h(ModalProvider, { api }) }),
  }).mount(host);
  return api;
}

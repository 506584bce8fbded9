import { helpPage } from '@/platform/help-pages';

/** A remark that leads to the developers' documents, where the deployment has them. */
export function documentTip(text: string): string | Record<string, unknown> {
  const href = helpPage('/doc/developer');
  return href ? { content: { text, button: { label: '文档请看', href } } } : text;
}

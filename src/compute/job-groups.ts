import type { JobElement, ScanSettings } from '@/protocol/job-manifest';
import { FILL_PLANNING } from '@/protocol/processing';

export const isVector = ({ type }: JobElement) => type === 'Vector';

/** By layers. Within one, cutting comes last, since a part that is cut free moves. */
export const inOrder = (elements: JobElement[]): JobElement[] =>
  [...elements].sort((a, b) => a.layer_id - b.layer_id || Number(isVector(a)) - Number(isVector(b)));

/** Names what an element can be drawn together with; nothing for one that stays alone. */
const companyOf = (element: JobElement): string | undefined => {
  const { layer_id, head, type, filename, blockConfig, ...settings } = element;
  if (isVector(element)) return JSON.stringify([layer_id, !!head]);
  const isAlone = type !== 'Fill' || !settings.fillPlanning || settings.fillPlanning === FILL_PLANNING.DEFAULT;
  // Every element has a name of its own.
  return isAlone ? undefined : JSON.stringify([layer_id, head, settings, { ...blockConfig, displayId: undefined }]);
};

/**
 * What is drawn as one, in the order of the job. All outlines of a layer belong together, whatever their settings, so
 * that inner ones can come first.
 */
export const groupElements = (elements: JobElement[], { fillPlanning }: ScanSettings = {}): JobElement[][] => {
  const groups: JobElement[][] = [];
  const companies = new Map<string, JobElement[]>();
  let head: string | undefined;
  for (const element of inOrder(elements)) {
    // What a head has set stays in force until the next one.
    head = element.head || head;
    const part = { ...element, head, fillPlanning: element.fillPlanning ?? fillPlanning };
    const company = companyOf(part);
    const group = company && companies.get(company);
    if (group) {
      group.push(part);
      continue;
    }
    groups.push([part]);
    if (company) companies.set(company, groups.at(-1)!);
  }
  return groups;
};

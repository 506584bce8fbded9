import type { JobElement, ScanSettings } from '@/protocol/job-manifest';

export const isVector = ({ type }: JobElement) => type === 'Vector';
export const isFill = ({ type }: JobElement) => type === 'Fill';

/** All the way through, so that something may fall out. */
export const isCut = ({ kerf }: JobElement) => kerf !== undefined;

const turnOf = (element: JobElement) => (isCut(element) ? 2 : isVector(element) ? 1 : 0);

/** By layers. Within one, cutting comes last, since a part that is cut free moves. */
export const inOrder = (elements: JobElement[]): JobElement[] =>
  [...elements].sort((a, b) => a.layer_id - b.layer_id || turnOf(a) - turnOf(b));

/** Equal for elements that differ in their drawing alone. */
export const kindOf = ({ filename, leadIns, blockConfig, ...settings }: JobElement): string =>
  JSON.stringify([settings, { ...blockConfig, displayId: undefined }]);

/** Names what an element can be drawn together with; nothing for one that stays alone. */
const companyOf = (element: JobElement): string | undefined => {
  if (isVector(element)) return JSON.stringify([element.layer_id, !!element.head, isCut(element)]);
  return isFill(element) ? kindOf(element) : undefined;
};

/**
 * What is drawn as one, in the order of the job. All that is cut in a layer belongs together, whatever its settings, so
 * that inner outlines can come first; and so do areas of one kind, since those that overlap burn once.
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

import { projectRevision } from '@/project/project-status';

/** What My Space has, as a revision of the project. Of one that came back from its copy nobody knows that. */
export const sent = { revision: -1, isUnknown: false };

/** The last one that it surely has. What a page gets from there when it opens is revision 0. */
export const knownRevision = (): number => (sent.isUnknown ? -1 : Math.max(0, sent.revision));

export const isSent = (): boolean => projectRevision() === sent.revision;

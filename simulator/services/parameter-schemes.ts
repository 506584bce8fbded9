/*
 * Keeps the schemes in memory and lets a client list, save and delete them on one path, with
 * `associationId` telling which entries belong together.
 */
import { ServiceFailure, type ServiceSimulator } from './server';

const FULL = 71301;

interface Scheme {
  id: string;
  associationId: string;
  [field: string]: unknown;
}

/** The user's sets of processing parameters in the cloud: one for each local scheme, up to a limit. */
export class ParameterSchemes {
  list: Scheme[] = [];
  private last = 0;

  constructor(simulator: ServiceSimulator, limit = 100) {
    const path = '/v1/kvx/my/process/params';
    simulator
      .on('GET', path, () => ({ list: this.list }))
      .on('POST', path, ({ body }) => {
        // Of two sent schemes with the same `associationId` the last wins and counts once. Entries
        // about to be replaced don't count either, so a full list still takes updates.
        const given = new Map((body as Scheme[]).map(scheme => [scheme.associationId, scheme]));
        const others = this.list.filter(({ associationId }) => !given.has(associationId));
        if (others.length + given.size > limit) throw new ServiceFailure(FULL, 'no room');
        // Each save gives a new id, which overrides any sent along.
        this.list = [...others, ...[...given.values()].map(scheme => ({ ...scheme, id: `cloud-${++this.last}` }))];
      })
      .on('DELETE', path, ({ body }) => {
        this.list = this.list.filter(({ associationId }) => !body.associationIds.includes(associationId));
      });
  }
}

import type { Accounts } from './account';
import { designs, toBanner, toPicture, toProject, type Design } from './designs';
import { htmlPage } from './html';
import { Reply, ServiceFailure, type ServiceSimulator } from './server';

const picture = (svg: string) => new Reply(svg, 'image/svg+xml');
/**
 * The empty default covers a route parameter that may be undefined. No design has that id, so it
 * ends in the same failure as an unknown one.
 */
const find = (id = '') => {
  const design = designs.find(known => known.id === id);
  if (!design) throw new ServiceFailure(404, 'no such design');
  return design;
};

/**
 * `tell` is defined ahead of the page's own script, so each script can use it to send a message to
 * the window around the page.
 */
const page = (title: string, content: string, script = '') =>
  htmlPage(
    `<!doctype html><meta charset="utf-8"><title>${title}</title>
<style>body{margin:32px;font:16px/1.5 system-ui;color:#1a1a1e}ul{display:flex;flex-wrap:wrap;gap:16px;padding:0;list-style:none}
img{width:240px;border-radius:4px}button{height:40px;padding:0 16px;border:0;border-radius:2px;background:#28be44;font:inherit}</style>
<h1>${title}</h1>${content}<script>const tell = message => parent.postMessage(message, '*');${script}</script>`,
  );

/** Shared designs, the maker's other sites, and the trainings by which users earn their badges. */
export class Community {
  /** By user: the kinds of machine whose training is finished. */
  readonly learned = new Map<string, Set<string>>();
  /** What the user has subscribed to: 0 nothing, 1 "Pro", 2 "ProPlus". */
  subscription = 0;

  constructor(
    private readonly simulator: ServiceSimulator,
    accounts: Accounts,
  ) {
    // For routes that also work without a sign-in: a missing token is looked up as an empty text.
    // Routes that need a user call `accounts.userOf` with the request instead.
    const uidOf = (token: unknown) => accounts.uidOf(String(token ?? ''));
    simulator
      .family('community', '/community/', '/v1/safety/', '/v1/portrait/', '/designs/', '/making/')
      .offer(address => ({ site: { shortLinks: `${address}/go` } }))
      .on('GET', '/community/v1/kvx/banners', () => this.#banners())
      .on('GET', '/community/v2/kvx/blocks', ({ headers, query }) =>
        this.#blocks(Boolean(uidOf(headers.utoken)), query.get('devices') ?? ''),
      )
      .on('GET', '/community/v1/kvx/making/:id/files', (_, { id }) => [this.#file(find(id))])
      .on('GET', '/community/v1/kvx/my/subscription/entitlements', () => ({ type: this.subscription }))
      .on('GET', '/designs/pictures/:id.svg', (_, { id }) => picture(toPicture(find(id))))
      .on('GET', '/designs/banners/:id.svg', (_, { id }) => picture(this.#drawBanner(Number(id))))
      .on('GET', '/designs/files/:id.kvx', (_, { id }) => new Reply(toProject(find(id))))
      .on('GET', '/making/:id', (_, { id }) => this.#designPage(find(id)))
      .on('GET', '/go/:place*', (_, { place }) =>
        page(`Stand-in for “${place}”`, `<ul>${designs.map(design => this.#link(design)).join('')}</ul>`),
      )
      .on('GET', '/v1/safety/getBadge', () => ({}))
      .on('GET', '/v1/safety/getPrizeInfo', request => {
        // Undefined until the user has finished a first training. The comparisons with true below
        // turn that into a plain false.
        const learned = this.learned.get(accounts.userOf(request).uid);
        return {
          isHave: true,
          isFinish: learned?.has('laser') === true,
          printIsHave: true,
          printIsFinish: learned?.has('print') === true,
        };
      })
      .on('POST', '/v1/safety/learned', ({ body }) => {
        // A report whose token belongs to nobody is passed over without a failure. Otherwise the
        // new kind joins the earlier ones, and as they form a set, doing a training twice changes
        // nothing.
        const uid = uidOf(body.token);
        if (uid) this.learned.set(uid, new Set([...(this.learned.get(uid) ?? []), String(body.kind)]));
      })
      .on('POST', '/v1/portrait/user/report/device-info', () => undefined)
      .on('GET', '/passport/:language/profile/training', ({ query }) =>
        trainingPage(query.get('video-type') ?? 'laser'),
      );
  }

  #banners() {
    const { address } = this.simulator;
    // Ids and links count from 1, but the pictures from 0: banner 1 shows /designs/banners/0.svg.
    return ['Lamps for long evenings', 'Gears that turn'].map((title, index) => ({
      id: index + 1,
      title,
      link: `${address}/go/banner-${index + 1}`,
      openInBrowser: false,
      cover: { coverPc: `${address}/designs/banners/${index}.svg` },
    }));
  }

  #drawBanner(index: number): string {
    // The titles have to match those in `#banners`, as the picture has its text drawn in. Any
    // index but 0 takes the first pair.
    const [title, text] = index
      ? ['Gears that turn', 'Clock faces and wheels, cut in one go']
      : ['Lamps for long evenings', 'Free designs from the community, cut from one sheet each'];
    // Three designs for each banner, in the order of the list: index 0 shows sunflower, comb and
    // gear, index 1 snow, rose and dahlia.
    return toBanner(title, text, designs.slice(index * 3, index * 3 + 3));
  }

  /**
   * The machines asked for change only the heading, not the choice of designs.
   */
  #blocks(isSignedIn: boolean, devices: string) {
    const { address } = this.simulator;
    // A design without a price is free, but the right to use it also needs a sign-in. Prices are
    // sent as text with two digits, so 4.9 becomes "4.90", while the members' price stays a
    // number. It is compared with undefined because 0 is a real price: the sunflower costs members
    // nothing and must still carry `priceForSub`.
    const items = designs.map(({ id, title, author, machine, materials, price, discount, memberPrice, tag }) => ({
      id,
      blockId: 1,
      type: 'making',
      title,
      createdByName: author,
      createdByHeadpic: '',
      cover: `${address}/designs/pictures/${id}.svg`,
      deviceName: machine,
      materialTags: materials,
      forSale: price !== undefined,
      hasRight: isSignedIn && price === undefined,
      sellTag: tag,
      origPrice: price?.toFixed(2),
      hasDiscount: discount !== undefined,
      discount: { disPrice: discount?.toFixed(2) },
      ...(memberPrice !== undefined && { priceForSub: { proPrice: memberPrice, proPlusPrice: 0 } }),
      kvxFiles: [this.#file(find(id))],
    }));
    return [{ id: 1, title: devices ? 'Made for your machines' : 'From the community', items }];
  }

  #file({ id, title }: Design) {
    // The address uses the id, but the name offered for the file is the title, such as 'Snow
    // star.kvx'.
    return { url: `${this.simulator.address}/designs/files/${id}.kvx`, name: `${title}.kvx` };
  }

  #link({ id, title }: Design): string {
    // These links need no server address, since the list is shown on a page from this same server.
    return `<li><a href="/making/${id}"><img src="/designs/pictures/${id}.svg" alt=""><br>${title}</a></li>`;
  }

  #designPage(design: Design): Reply {
    // What the page posts when its button is pressed. JSON.stringify turns it into text that the
    // page's script can hold as an object literal.
    const command = { action: 'webCommandOpenProject', makingId: design.id, name: design.title };
    return page(
      design.title,
      `<img src="/designs/pictures/${design.id}.svg" alt=""><p>${design.author}</p><button>Open in Loomwork</button>`,
      `document.querySelector('button').onclick = () => tell(${JSON.stringify(command)});`,
    );
  }
}

const trainingPage = (kind: string) => {
  // Whatever isn't 'print' becomes 'laser', so only these two words get into the script, and they
  // are the ones that the badge route looks for. The script waits for the server's answer before
  // it tells the window around it, so a badge asked for after that message already counts the
  // training.
  const type = kind === 'print' ? 'print' : 'laser';
  return page(
    type === 'print' ? 'How to look after your printer' : 'How to work safely with a laser',
    '<p>Stand-in for the training. Never leave the machine alone, and keep the lid closed.</p><button>I have understood</button>',
    `document.querySelector('button').onclick = async () => {
      const body = JSON.stringify({ kind: '${type}', token: localStorage.getItem('ut') });
      await fetch('/v1/safety/learned', { method: 'POST', headers: { 'content-type': 'application/json' }, body });
      tell({ action: 'learning-complete', machineType: '${type}' });
    };`,
  );
};

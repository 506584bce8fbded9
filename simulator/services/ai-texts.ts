type Texts = Record<string, string>;

/**
 * Joins the name of each section and each key with a dot: `style` in the section 'generate.form'
 * becomes 'generate.form.style', while `title` in 'generate' becomes 'generate.title'. Section
 * names may hold dots themselves, so two sections can lead to the same full key, and then the
 * later one wins without a message. Names are taken letter for letter, capitals and spaces
 * included, as in 'generate.credits.My Credits', so tidying up a key here changes what has to be
 * looked up. Texts pass through as they are, and {cost} or {min} are still in them afterwards.
 */
const sections = (texts: Record<string, Texts>): Texts =>
  Object.fromEntries(
    Object.entries(texts).flatMap(([section, all]) =>
      Object.entries(all).map(([key, text]) => [`${section}.${key}`, text]),
    ),
  );

/** What the panel for new pictures says. Languages without a text of their own get the English one. */
export const PANEL_TEXTS: Record<string, Texts> = {
  'en-US': sections({
    'style.type': { picture: 'Pictures', vector: 'Vectors', words: 'Words' },
    'style.name': {
      rosette: 'Stand-in rosette',
      blossom: 'Stand-in blossom',
      graphics: '2D graphics (stand-in)',
      stencil: 'Stand-in stencil',
      lettering: 'Stand-in lettering',
      badge: 'Stand-in badge',
    },
    'common.method': {
      FaceSketch: 'Portrait sketch (stand-in)',
      Relief: 'Relief (stand-in)',
      GroupPortraitToSketch: 'Group portrait (stand-in)',
    },
    generate: { title: 'New picture' },
    'generate.form': {
      style: 'Style',
      chooseStyle: 'Choose a style',
      imageProcessing: 'From a picture',
      svg: 'Vector',
      textToDisplay: 'Text in the picture',
      textToDisplayPlaceholder: 'Such as a name',
      typography: 'Lettering',
      reliefType: 'Depth',
      groupPhotoStyle: 'Look',
      imageRatio: 'Ratio',
      imageCount: 'Pictures',
      generate: 'Generate',
      creditsRequired: 'Credits required:',
    },
    'generate.form.label': { new: 'New' },
    'generate.form.uploadTitle': { def: 'Picture', portrait: 'Portrait' },
    'generate.form.propmptTitle': { def: 'Description', extra: 'Further wishes' },
    'generate.form.promptPlaceholder': { def: 'What shall the picture show?', extra: 'You can leave this empty.' },
    'generate.typography': { round: 'Round', plain: 'Plain' },
    'generate.reliefType': { raised: 'Light is high', sunk: 'Dark is high' },
    'generate.groupphoto': { lines: 'Lines', charcoal: 'Charcoal' },
    'generate.cost': {
      tips_title: 'Credits required',
      tips_desc: '{cost} credits per picture × {count} = {total} credits',
      tips_button: 'Learn more',
    },
    'generate.valid': {
      no_image: 'Please add a picture first.',
      no_image_prompt: 'Please describe the picture first.',
      no_logotext: 'Please enter the text in the picture first.',
      no_prompt: 'Please describe the picture first.',
      prompt: 'This description can’t be used. Please change it.',
      maxtask: 'So many pictures can’t be made at the same time. Please wait until one is done.',
      server: 'The picture could not be begun, and no credits were taken. Please try again.',
    },
    'generate.valid.credits': {
      title: 'Not enough credits',
      desc: 'You don’t have enough credits for this. Buy some more to continue.',
      yes: 'Buy credits',
      no: 'Cancel',
    },
    'generate.creditsBuy': {
      title: 'Have you bought the credits?',
      desc: 'Please complete the purchase on the page opened in your browser.',
      yes: 'Yes, I have',
      no: 'Not yet, open the page again',
    },
    'generate.credits': { 'My Credits': 'My credits', 'Buy Credits': 'Buy credits' },
    'generate.upload.text': { def: 'Add a picture' },
    'generate.upload.tips': {
      def: 'PNG, JPEG or WebP, up to 5 MB',
      portrait: 'One face, seen from the front, works best.',
    },
    'generate.upload.cropper': {
      def: 'Choose the part',
      Ratio: 'Ratio',
      Example: 'Examples',
      Cancel: 'Cancel',
      OK: 'Use this part',
      clear: 'Clear',
      dark: 'Too dark',
    },
    'generate.upload.error': {
      imageType: 'Only PNG, JPEG and WebP pictures can be used.',
      imageSize: 'The picture has more than 5 MB.',
      fail: 'The picture can’t be read.',
    },
    history: { title: 'My pictures' },
    'history.emppty': { desc: 'Your pictures will be here.', button: 'Make one' },
    'history.block': {
      svg: 'Vector',
      prompt: 'Description',
      text: 'Text',
      typography: 'Lettering',
      remainingTime: 'About {min} min left',
      error: 'This picture could not be made. Its credits were given back.',
    },
    'history.opts': { import: 'Put on the canvas', regenerate: 'Make again', delete: 'Delete' },
    'history.delete': { Desc: 'Delete these pictures?', Yes: 'Delete', No: 'Cancel' },
    'history.dislike': {
      Title: 'Give the picture back?',
      Desc_pre: 'The picture will be',
      Desc_em: 'deleted',
      Desc_suf: 'and you get its credits back.',
      TipsTitle: 'This can be done',
      TipsDesc: 'within 24 hours<br>as long as the picture isn’t on a canvas',
      Yes: 'Give back',
      No: 'Keep',
    },
    'history.dislike.error': {
      time: 'The picture is older than 24 hours.',
      used: 'The picture is in use.',
      default: 'The picture could not be given back. Please try again.',
    },
    'history.error': {
      import: 'The picture could not be put on the canvas. Please try again.',
      styleNotSupport: 'This style isn’t offered any more.',
    },
    'history.success': { dislike: 'You have your credits back.' },
  }),
  de: sections({
    generate: { title: 'Neues Bild' },
    'generate.form': { style: 'Stil', generate: 'Erzeugen', imageRatio: 'Format', imageCount: 'Bilder' },
    'generate.form.propmptTitle': { def: 'Beschreibung' },
    'generate.form.promptPlaceholder': { def: 'Was soll das Bild zeigen?' },
    history: { title: 'Meine Bilder' },
    'history.opts': { import: 'Auf die Leinwand' },
  }),
};

/**
 * These keys have no section before them, so they don't go through `sections`: a filter is looked
 * up by its bare name, such as 'ink'. German names two of the six filters, which means that a
 * reader has to cope with a key that is in 'en-US' but not in 'de'. A new filter needs at least
 * its English entry, as that is the only complete list.
 */
export const FILTER_TEXTS: Record<string, Texts> = {
  'en-US': {
    lines: 'Lines (stand-in)',
    ink: 'Ink (stand-in)',
    poster: 'Poster (stand-in)',
    charcoal: 'Charcoal (stand-in)',
    pastel: 'Pastel (stand-in)',
    mosaic: 'Mosaic (stand-in)',
  },
  de: { lines: 'Linien (Ersatz)', ink: 'Tusche (Ersatz)' },
};

/**
 * Unlike the tables above, this one has lists as values, grouped by kind: `def` with four
 * examples, `vector` and `name` with three each. It has no type of its own, so the compiler knows
 * the exact languages and kinds, and a reader that asks for 'de' has to handle its absence. The
 * entries under `name` are short words to be displayed, not descriptions of a scene.
 */
export const PROMPTS = {
  'en-US': {
    def: [
      'a kingfisher on a branch',
      'a lighthouse in a storm',
      'a fox asleep below ferns',
      'a bicycle full of flowers',
    ],
    vector: ['a pine tree', 'a whale', 'a crescent moon'],
    name: ['Ada & Ben', 'Home', 'Since 2026'],
  },
};

/**
 * A list even though it has one entry, so more words can be added without touching its readers.
 * The entry is in lower case, and whether 'Forbidden' counts too depends on how the reader
 * compares.
 */
export const FORBIDDEN_WORDS = ['forbidden'];

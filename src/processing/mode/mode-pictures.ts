const TABLE =
  '<path d="M22 98H168V104H22Z" fill="#d3d6da"/>' +
  '<path d="M34 104V108M64 104V108M95 104V108M126 104V108M156 104V108" stroke="#9a9da3" stroke-width="4"/>';
const BOARD = '<path d="M38 86H152V98H38Z" fill="#e3c595"/><path d="M38 92H152" stroke="#c49a62"/>';
const SHEET = '<path d="M38 94H152V98H38Z" fill="#c49a62"/>';
const HEAD = '<path d="M82 0H108V14L101 24H89L82 14Z" fill="#3a3d43"/>';
/** The head with its beam, down to what it hits. */
const laser = (y: number) =>
  `<path d="M95 24V${y}" stroke="#28be44" stroke-width="2"/>${HEAD}<circle cx="95" cy="${y}" r="3" fill="#28be44"/>`;

/** One drawing for each processing mode: the same head from the front, and below it what it works on. */
const drawings: Record<string, readonly string[]> = {
  LASER_PLANE: [TABLE, BOARD, '<path d="M70 86H95V89H70Z" fill="#5d3517"/>', laser(86)],
  CYLINDER_ROLLER: [
    TABLE,
    '<circle cx="70" cy="87" r="11" fill="#9a9da3"/>',
    '<circle cx="120" cy="87" r="11" fill="#9a9da3"/>',
    '<circle cx="70" cy="87" r="3" fill="#fff"/>',
    '<circle cx="120" cy="87" r="3" fill="#fff"/>',
    '<circle cx="95" cy="68" r="20.500" fill="#e3c595"/>',
    '<circle cx="95" cy="68" r="15" fill="#fff"/>',
    '<path d="M109 43.92A28 28 0 0 1 121.32 77.52" stroke="#9a9da3" stroke-width="1.600" fill="none"/>',
    '<path d="M116.82 75.02L121.32 80.02L124.32 73.52" stroke="#9a9da3" stroke-width="1.600" fill="none" stroke-linejoin="round"/>',
    laser(47.5),
  ],
  CYLINDER_CHUCK: [
    TABLE,
    '<path d="M26 46H52V98H26Z" fill="#9a9da3"/>',
    '<path d="M52 54H64V62H52ZM52 78H64V86H52Z" fill="#3a3d43"/>',
    '<path d="M60 58 148 52V88L60 82Z" fill="#e3c595"/>',
    '<path d="M148 52V88" stroke="#c49a62" stroke-width="2"/>',
    '<path d="M60 70H148" stroke="#c49a62" opacity=".5"/>',
    '<path d="M156 60A12 12 0 0 1 156 80M152.500 76.500 155.500 80.500 160 78" stroke="#9a9da3" stroke-width="1.600" fill="none" stroke-linejoin="round"/>',
    laser(55.6),
  ],
  CURVE_PROCESS: [
    TABLE,
    '<path d="M36 98Q62 54 95 62T154 98Z" fill="#e3c595"/>',
    '<path d="M36 98Q62 54 95 62T154 98" fill="none" stroke="#c49a62" stroke-width="1.600"/>',
    '<path d="M56 76V98M76 63V98M116 67V98M136 83V98" stroke="#c49a62" opacity=".45"/>',
    laser(62),
  ],
  LASER_CONVEYOR_FEEDER: [
    '<path d="M0 78H190V86H0Z" fill="#e3c595"/>',
    '<path d="M0 82H190" stroke="#c49a62" opacity=".6"/>',
    '<circle cx="44" cy="96" r="10" fill="#9a9da3"/>',
    '<circle cx="146" cy="96" r="10" fill="#9a9da3"/>',
    '<circle cx="44" cy="96" r="3" fill="#fff"/>',
    '<circle cx="146" cy="96" r="3" fill="#fff"/>',
    '<path d="M44 106H146" stroke="#d3d6da" stroke-width="3"/>',
    laser(78),
  ],
  RELIEF_PROCESS: [
    TABLE,
    '<path d="M38 98V66H56V74H72V82H88V88H102V82H118V74H134V66H152V98Z" fill="#e3c595"/>',
    '<path d="M56 74V66H38M152 66H134V74H118V82H102V88H88V82H72V74H56" fill="none" stroke="#c49a62" stroke-width="1.600"/>',
    laser(88),
  ],
  SCREEN_PRINT: [
    TABLE,
    '<path d="M34 70H46V98H34ZM144 70H156V98H144Z" fill="#9a9da3"/>',
    '<path d="M46 78H144" stroke="#c49a62" stroke-width="3" stroke-dasharray="3 2"/>',
    laser(78),
  ],
  KNIFE_PLANE: [TABLE, SHEET, '<path d="M92 24H98V84L92 94Z" fill="#9a9da3"/>', HEAD],
  PRESS_PRINT: [
    TABLE,
    SHEET,
    '<path d="M93 24H97V86H93Z" fill="#9a9da3"/>',
    '<circle cx="95" cy="88" r="6" fill="#54585f"/>',
    HEAD,
  ],
  BRUSH_PAINTING: [
    TABLE,
    SHEET,
    '<path d="M91 24H99V80L95 94L91 80Z" fill="#3a3d43"/>',
    '<circle cx="95" cy="94" r="2.5" fill="#28be44"/>',
    HEAD,
  ],
  HOT_PEN: [TABLE, SHEET, '<path d="M92 24H98V86L95 94L92 86Z" fill="#c2410c"/>', HEAD],
  INK_PRINT: [
    TABLE,
    SHEET,
    '<path d="M84 24H106V78H84Z" fill="#54585f"/>',
    '<path d="M90 80V94M95 80V94M100 80V94" stroke="#28be44" stroke-width="1.6" stroke-dasharray="2 2"/>',
    HEAD,
  ],
  FREE_COMBINATION: [TABLE, BOARD, '<path d="M60 70H74V82H60ZM116 70H130V82H116Z" fill="#9a9da3"/>', laser(86)],
  FREE_PLANE: [
    '<path d="M10 98H180V102H10Z" fill="#d3d6da"/>',
    '<path d="M24 80H166V98H24Z" fill="#e3c595"/>',
    '<path d="M24 89H166" stroke="#c49a62"/>',
    laser(80),
  ],
  PASS_THROUGH: [
    '<path d="M0 82H190V90H0Z" fill="#e3c595"/>',
    '<path d="M0 86H190" stroke="#c49a62" opacity=".6"/>',
    '<path d="M20 40H34V78H20ZM156 40H170V78H156Z" fill="#9a9da3"/>',
    laser(82),
  ],
  HONEYCOMB_PANEL: [
    '<path d="M22 92H168V104H22Z" fill="#9a9da3"/>',
    '<path d="M28 92V104M40 92V104M52 92V104M64 92V104M76 92V104M88 92V104M100 92V104M112 92V104M124 92V104M136 92V104M148 92V104M160 92V104" stroke="#fff" stroke-width="2"/>',
    '<path d="M44 82H146V92H44Z" fill="#e3c595"/>',
    laser(82),
  ],
  FIXTURE_PLANE: [
    TABLE,
    '<path d="M40 86H64V98H40ZM83 86H107V98H83ZM126 86H150V98H126Z" fill="#e3c595"/>',
    '<path d="M34 92H40V98H34ZM64 92H83V98H64ZM107 92H126V98H107ZM150 92H156V98H150Z" fill="#9a9da3"/>',
    laser(86),
  ],
  BATCH_PROCESS: [
    TABLE,
    '<path d="M38 88H62V98H38ZM70 88H94V98H70ZM102 88H126V98H102ZM134 88H158V98H134Z" fill="#e3c595"/>',
    laser(88),
  ],
  LASER_EXTENDER: [
    '<path d="M4 98H186V104H4Z" fill="#d3d6da"/>',
    '<path d="M14 104V110M176 104V110" stroke="#9a9da3" stroke-width="5"/>',
    '<path d="M18 86H172V98H18Z" fill="#e3c595"/>',
    '<path d="M18 92H172" stroke="#c49a62"/>',
    laser(86),
  ],
  LASER_CYLINDER_CURVED_SURFACE: [
    TABLE,
    '<path d="M40 72Q62 50 95 62T150 66V82Q118 94 95 86T40 84Z" fill="#e3c595"/>',
    '<path d="M32 66H40V90H32ZM150 62H158V88H150Z" fill="#9a9da3"/>',
    laser(62),
  ],
  NUM_CTRL_CLEAN_PLNAE: [
    TABLE,
    '<path d="M38 88H152V98H38Z" fill="#9a9da3"/>',
    '<path d="M38 88H95V92H38Z" fill="#a8623a"/>',
    laser(88),
  ],
};

/** Modes of some models that look like another. */
const alike: Record<string, string> = {
  LASER_CYLINDER: 'CYLINDER_ROLLER',
  KNIFE_CUT: 'KNIFE_PLANE',
  PRINTER_KNIFE_CUT: 'KNIFE_PLANE',
  KNIFE_COMBINE: 'KNIFE_PLANE',
  FREE_PLANE_Quorl: 'FREE_PLANE',
  LASER_EXTENDER_Tarsk: 'LASER_EXTENDER',
  CONVEYOR_EXTENSION: 'LASER_CONVEYOR_FEEDER',
  BATCH_PROCESS_Plax: 'BATCH_PROCESS',
  BATCH_PROCESS_VAR: 'BATCH_PROCESS',
  BATCH_PROCESS_VAR_KM540: 'BATCH_PROCESS',
};

export const modePicture = (name?: string): string | undefined => {
  const known = name && Object.hasOwn(alike, name) ? alike[name] : name;
  return known && Object.hasOwn(drawings, known) ? drawings[known].join('') : undefined;
};

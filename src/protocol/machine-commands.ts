/**
 * What our machines understand, for the machine and for the device extensions alike.
 *
 * A command is a line: its name, and after a blank what belongs to it. The answer is one line that begins with the same
 * name; no name begins another. Over a serial port everything that is no command is G-code, and each of its lines is
 * answered with "ok" as soon as it has been carried out. `G4 P1` stands still for a second, with the
 * beam off unless `M3` is set: what G-code means here, `simulator/machine/gcode-planner` shows.
 */
export const COMMAND = {
  /** → "V40.51.006". */
  version: 'M99',
  /** → the name that its owner gave it. */
  name: 'M100',
  /** `"network" "password"` → "ok" or "error …". It takes a moment until `address` tells the new address. */
  joinWifi: 'M2001',
  /** → `[{"ssid": "Workshop", "level": -48}]`, the strongest first. */
  networks: 'M2002',
  /** → the level of its network, in dBm, or 0 without one. */
  signal: 'M2003',
  /** → `MachineFacts` as JSON. */
  facts: 'M2004',
  /** → its address in the Wi-Fi network, "0.0.0.0" without one. */
  address: 'M2005',
  /** `"name"` → "ok". */
  rename: 'M2006',
  /** → `MachineStatus` as JSON. The machine also sends this line by itself: at each change, and while it works. */
  status: 'M2007',
  /** → `StoredFile` of the job that was sent last, or "null". Whoever sent it compares. */
  job: 'M2008',
  /**
   * `["task id"]`: runs the job that was sent last → "ok" or "error …". That job's id is its file's name without the
   * ending. When another id is named, the file is somebody else's and nothing begins; without one, as by the machine's
   * own button, it is whatever lies there. A printer that is at work does it afterwards, by itself.
   */
  start: 'M2010',
  /** `["task id"]`: holds the job → "ok" or "error …". When another id is named, nothing happens; likewise with `resume`. */
  pause: 'M2011',
  resume: 'M2012',
  /** Ends a job or framing: the beam is off and the head stands when it answers. */
  stop: 'M2013',
  /**
   * `["md5"]`: runs the file `FRAME_FILE` again and again until `stop` → "ok" or "error …". When another digest is named,
   * the file is somebody else's and nothing begins.
   */
  frame: 'M2014',
  /** "on" or "off", from printers: standby → "ok" or "error …". A job wakes them, too. */
  standby: 'M2015',
  /** `x y` in mm → the height of what lies there, in mm, or "error …". */
  measure: 'M2016',
  /** `"task id"`, from printers: ends this print, or takes it out of the queue → "ok", also when it has none such. */
  withdraw: 'M2017',
} as const;

export const OK = 'ok';

/** Text between quotes, which the machine takes as it stands. */
export function quote(text: string): string {
  if (/["\r\n]/.test(text)) throw new Error('Quotation marks can’t be sent.');
  return `"${text}"`;
}

/** A file of this name is no job but the way around it. */
export const FRAME_FILE = 'frame.gcode';

export interface MachineFacts {
  snCode: string;
  /** In watts, 0 without a laser. */
  power: number;
  name: string;
  version: string;
}

export interface MachineStatus {
  /** One of the names in PROCESSING_EVENT. */
  status:
    | 'IDLE'
    | 'SLEEP'
    | 'START_PROCESS'
    | 'PAUSE_PROCESS'
    | 'CANCEL_PROCESS'
    | 'FINISH_PROCESS'
    | 'FRAME_WORKING'
    | 'error';
  /** Of the running job, 0 to 1. */
  progress: number;
  taskId: string;
  /** Seconds that the job has been worked on, pauses left out. */
  time: number;
  /** Only of framing, also after its end: the id of the job before it, if there was one. */
  lastJob?: string;
  /** Only of printers: all that they have to print, in its order, and what has ended lately. */
  prints?: Print[];
}

export interface Print {
  taskId: string;
  status: 'WAIT_PRINT' | 'PRINTING' | 'PAUSED' | 'CANCEL_PROCESS' | 'FINISH_PROCESS';
  /** Seconds that it has been worked on. */
  time: number;
  /** When it ended, in milliseconds since 1970. */
  ended?: number;
}

export interface StoredFile {
  name: string;
  size: number;
  md5: string;
}

/**
 * What a network machine offers on port 8080; its commands go through the socket on port 8081.
 * `upload` takes a file as the whole body or as a form: `?action=upload&name=job.gcode` → `{"code": 0, "data": StoredFile}`.
 * `firmware` likewise; the machine then starts anew with what the file names.
 */
export const PATHS = {
  system: '/system',
  upload: '/cnc/data',
  firmware: '/firmware',
  /** A JPEG of the bed, corner to corner, from machines that have a camera. */
  photo: '/camera/photo',
  facts: '/device/machineInfo',
} as const;

/** What a model can do, for the machine that does it and the extension that plans with it. */
export interface MachineLimits {
  /** In millimetres. */
  area: { width: number; height: number };
  /** In mm/s². */
  acceleration: number;
  /** With the beam off, in mm/s. */
  travelSpeed: number;
  /** Of the head that it comes with, in watts; 0 without a laser. */
  power: number;
}

/** By the id of the package in `device-models`. */
export const MACHINE_LIMITS = {
  Marlo: { area: { width: 400, height: 300 }, acceleration: 3000, travelSpeed: 300, power: 10 },
  KM610: { area: { width: 610, height: 610 }, acceleration: 2000, travelSpeed: 250, power: 1200 },
  KM410: { area: { width: 400, height: 500 }, acceleration: 1500, travelSpeed: 200, power: 0 },
} satisfies Record<string, MachineLimits>;

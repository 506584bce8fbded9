import { readFile } from 'node:fs/promises';
import { setTimeout as pause } from 'node:timers/promises';
import { crc32 } from 'node:zlib';
import { byteTo2Bytes, frameOf, longTo5Bytes, MAIN_BOARD, MAKER, SHORTTo2Bytes } from '../byte-frames';
import { FramedSerialProtocol, retry, type SendOptions } from './framed-serial-protocol';
import type { MachinePort } from './machine-port';

export type FirmwareProgress = { percent: number } | { total: number; loaded: number };

/** How a board's firmware looks and how the board wants it. */
interface BoardSettings {
  /** The board's number. */
  type?: number;
  subType?: number;
  /** A regular expression for the version in the file. */
  versionMatch?: RegExp | string;
  /** Where in the file the version block lies, and how long it is. */
  verifyLength?: [offset: number, length: number];
  /** Bytes sent at once. */
  maxChunkLength?: number;
}

interface BoardEntry extends BoardSettings {
  fpath?: string;
  size?: number;
  noBootLoaderUpgradeMode?: boolean;
  data?: { isNoNeedBootLoader?: boolean; offset?: boolean };
}

export interface UpgradeRequest extends BoardSettings {
  /** Number of the product; present when several boards get new firmware. */
  id?: number;
  board?: BoardEntry[];
  totalSize?: number;
  isMainBoard?: boolean;
  newUpgradeMode?: boolean;
  isScreenBoard?: boolean;
  firmwarePath?: string;
  ignoreDeviceCmd?: boolean;
  onUploadProgress?: (progress: FirmwareProgress) => void;
}

interface BoardOptions {
  hasOffset?: boolean;
  isNoNeedBootLoader?: boolean;
  noBootLoaderUpgradeMode?: boolean;
  ignoreDeviceCmd?: boolean;
}

interface BootOptions extends SendOptions {
  /** The board first says that it has understood, then answers. */
  checkCommonData?: boolean;
  isNoNeedBootLoader?: boolean;
  checkAnswer?: (received: Buffer) => boolean;
}

const SERVICE_ID = 97;
const [BOOTLOADER_MODE_COMMAND_ID, DEVICE_COMMAND_ID, FILE_COMMAND_ID] = [5, 6, 7];
const [UPGRADE_STATUS_COMMAND, BOOT_VERSION_COMMAND_ID] = [8, 17];
const RESPONSE_ID = 21;
const RESPONSE_STATUS = { SUCCESS: 15, ERROR: 16, EXEC_ERROR: 17, SERVICE_ERROR: 18, DATA_ERROR: 19 };
const MAX_CHUNK_SIZE = 64;
const VERSION_BLOCK: [number, number] = [2048, 128];
const SINGLE_PRODUCT = 115;

const groupsOf = (value: number) => SHORTTo2Bytes(value).reverse();

/** Writes new firmware into the boards of a machine, through their boot loaders. Serves for one update. */
export class F0F7FirmwareUpgrader extends FramedSerialProtocol {
  private board = MAIN_BOARD;
  private settings: BoardSettings = {};
  private productId = 0;
  private isMarkedMain = false;
  private isNewMode = false;
  private isScreenBoard = false;

  constructor(port: MachinePort) {
    super(port, port.frames);
  }

  get isMainBoard(): boolean {
    return this.board === MAIN_BOARD || this.isMarkedMain;
  }

  async upload(request: UpgradeRequest): Promise<true> {
    const { id, onUploadProgress = () => {} } = request;
    this.isMarkedMain = request.isMainBoard ?? false;
    this.isNewMode = request.newUpgradeMode ?? false;
    this.isScreenBoard = request.isScreenBoard ?? false;
    this.productId = id ?? SINGLE_PRODUCT;
    try {
      if (id === undefined) {
        this.setBoard(request);
        const { firmwarePath = '', ignoreDeviceCmd } = request;
        await this.upgradeBoard(firmwarePath, onUploadProgress, { hasOffset: true, ignoreDeviceCmd });
      } else await this.upgradeBoards(request, onUploadProgress);
      return true;
    } catch (error) {
      if (!this.isMainBoard && this.port.isOpen) await this.leaveUpgradeMode(true).catch(console.error);
      throw error;
    } finally {
      await this.port.close();
    }
  }

  /** Whether a file is firmware for the board. */
  verifyFirmware(bytes: Buffer): boolean {
    const [offset, length] = this.settings.verifyLength ?? VERSION_BLOCK;
    const block = bytes.subarray(offset, offset + length);
    if (this.isScreenBoard) return block[0] === 0x55 && block[1] === 0xaa;
    const { versionMatch } = this.settings;
    if (!versionMatch || block.toString('latin1', 0, MAKER.length) !== MAKER) return false;
    return new RegExp(versionMatch).test(block.toString('latin1', 9, 32));
  }

  async upgradeBoard(
    path: string,
    onProgress: (progress: { total: number; loaded: number }) => void,
    { hasOffset, isNoNeedBootLoader, noBootLoaderUpgradeMode, ignoreDeviceCmd }: BoardOptions = {},
  ): Promise<void> {
    const firmware = await readFile(path).catch(cause => {
      throw new Error('file is not exists.', { cause });
    });
    if (hasOffset && !this.verifyFirmware(firmware)) throw new Error('verify firmware fail.');
    await this.port.open();
    if (this.isScreenBoard) await this.askUntil(`M842 A${firmware.length}`, (line, cmd) => line === cmd);
    const tellsDevice = !this.isMainBoard && !ignoreDeviceCmd;
    if (tellsDevice) await this.enterUpgradeMode();
    if (!isNoNeedBootLoader) await this.enterBootLoader();
    if (this.isMainBoard) {
      await this.port.close();
      await pause(2000);
      await this.port.open();
    }
    if (!isNoNeedBootLoader) {
      if (!noBootLoaderUpgradeMode) await this.askBoard([SERVICE_ID, BOOT_VERSION_COMMAND_ID]);
      await this.checkIdentity();
    }
    await this.sendFirmware(firmware, isNoNeedBootLoader, onProgress);
    await this.restartBoard();
    if (tellsDevice) await this.leaveUpgradeMode(false);
    await pause(this.isMainBoard ? 3000 : 1000);
  }

  protected parseResponseData(frame: Buffer): Buffer {
    return frame.subarray(1, -2);
  }

  protected checkResponseData(): boolean {
    return true;
  }

  protected override async send(frame: Buffer, options: BootOptions = {}): Promise<Buffer> {
    const { checkCommonData = true, isNoNeedBootLoader, checkAnswer, timeout = 1000 } = options;
    const accept = checkCommonData
      ? this.afterReceipt(checkAnswer)
      : (received: Buffer) => isNoNeedBootLoader || this.parseResponseData(received)[1] !== RESPONSE_ID;
    this.checkOpen();
    const answer = this.frames.first(accept, timeout, 'send data timeout.');
    this.port.write(frame);
    return this.parseResponseData(await answer);
  }

  /** Accepts the message after the one with which the board says that it has understood. */
  private afterReceipt(isRight: (received: Buffer) => boolean = () => true): (received: Buffer) => boolean {
    let hasReceipt = false;
    return received => {
      if (!(hasReceipt ? isRight(received) : this.isReceipt(received))) throw new Error('response data is invalid.');
      const isAnswer = hasReceipt;
      hasReceipt = true;
      return isAnswer;
    };
  }

  private isReceipt(received: Buffer): boolean {
    const [board, id, status] = this.parseResponseData(received);
    return board === this.board && id === RESPONSE_ID && status === RESPONSE_STATUS.SUCCESS;
  }

  private async upgradeBoards(
    { board: boards = [], totalSize }: UpgradeRequest,
    report: (progress: FirmwareProgress) => void,
  ): Promise<void> {
    const wanted = boards.filter(({ fpath }) => fpath);
    const total = totalSize || wanted.reduce((sum, { size = 0 }) => sum + size, 0) || 1;
    let done = 0;
    for (const entry of wanted) {
      const { fpath, size = 0, data, noBootLoaderUpgradeMode } = entry;
      this.setBoard(entry);
      await this.upgradeBoard(fpath!, ({ loaded }) => report({ percent: (done + loaded) / total }), {
        isNoNeedBootLoader: data?.isNoNeedBootLoader ?? false,
        hasOffset: data ? data.offset : true,
        noBootLoaderUpgradeMode,
      });
      done += size;
    }
  }

  private setBoard(settings: BoardSettings): void {
    this.settings = settings;
    this.board = settings.type ?? MAIN_BOARD;
  }

  /** Tells a board its number. If it runs its application, it has to start its boot loader first. */
  private async enterBootLoader(): Promise<void> {
    const { board, productId } = this;
    const answer = await this.askBoard([16, 0], { checkCommonData: false });
    if (!answer[1] || !answer[2]) return;
    const { subType = 0 } = this.settings;
    await this.askBoard([SERVICE_ID, BOOTLOADER_MODE_COMMAND_ID, productId, subType]).catch(error =>
      console.error('=> switch to the boot loader', board, error),
    );
  }

  private async checkIdentity(): Promise<void> {
    const expected = [this.board, SERVICE_ID, DEVICE_COMMAND_ID];
    const identity = await this.askBoard([SERVICE_ID, DEVICE_COMMAND_ID]);
    if (expected.some((byte, at) => identity[at] !== byte)) throw new Error('板卡不匹配-2');
  }

  private async sendFirmware(
    firmware: Buffer,
    isNoNeedBootLoader: boolean | undefined,
    onProgress: (progress: { total: number; loaded: number }) => void,
  ): Promise<void> {
    const { length } = firmware;
    const size = this.settings.maxChunkLength || MAX_CHUNK_SIZE;
    const options: BootOptions = { checkCommonData: !isNoNeedBootLoader, isNoNeedBootLoader };
    const numbers = [length, crc32(firmware)].flatMap(value => longTo5Bytes(value).reverse());
    await this.askBoard([SERVICE_ID, FILE_COMMAND_ID, 0, 0, ...numbers], options);
    for (let start = 0, block = 1; start < length; start += size, block++) {
      const part = firmware.subarray(start, start + size);
      const number = groupsOf(block);
      const bytes = [...part].flatMap(byte => byteTo2Bytes(byte).reverse());
      await this.askBoard([SERVICE_ID, FILE_COMMAND_ID, ...number, ...groupsOf(bytes.length), ...bytes], {
        ...options,
        timeout: 3000,
        checkAnswer: received => received[4] === number[0] && received[5] === number[1],
      });
      onProgress({ total: length, loaded: start + part.length });
    }
    const status = await this.askBoard([SERVICE_ID, UPGRADE_STATUS_COMMAND, 0], { ...options, timeout: 3000 });
    if (status[3] === 1) return;
    await this.askBoard([SERVICE_ID, BOOT_VERSION_COMMAND_ID]).catch(console.error);
    throw new Error('upgrade fail.');
  }

  private async restartBoard(): Promise<void> {
    await this.askBoard([17, 0], { maxTry: 0 }).catch(error => console.error('=> restart of a board', error));
  }

  private async enterUpgradeMode(): Promise<void> {
    await this.askUntil('M222', line => /^M222 S[13]$/.test(line));
    await this.writeCmdAndWaitForResponseWithRetry(this.isNewMode ? 'M222 S6' : 'M22 S3');
    await pause(500);
  }

  private leaveUpgradeMode(hasFailed: boolean): Promise<void> {
    const command = this.isNewMode ? `M222 S${hasFailed ? 7 : 8}` : 'M108';
    return this.writeCmdAndWaitForResponseWithRetry(command).then(() => pause(500));
  }

  private askBoard(payload: number[], options: BootOptions = {}): Promise<Buffer> {
    return this.sendFrameData(frameOf([this.board, ...payload]), { timeout: 2000, ...options });
  }

  /** Repeats a text command until the machine answers as wanted. */
  private async askUntil(cmd: string, isWanted: (line: string, cmd: string) => boolean): Promise<void> {
    const ask = async () => {
      this.checkOpen();
      const isLine = (message: string | Uint8Array) => typeof message === 'string';
      const answer = this.port.subject.first(isLine, 1000, 'writeDataAndWaitForResponse');
      this.port.write(`${cmd}\n`);
      if (!isWanted(String(await answer).trim(), cmd)) throw new Error('reject writeDataAndWaitForResponse');
    };
    await retry(ask, 30, 500);
  }
}

/** Asks a machine to put its USB board into upgrade. */
export class UsbBoardUpgrader extends F0F7FirmwareUpgrader {
  async upgradeBoardByUsb(): Promise<void> {
    await this.port.open();
    try {
      this.port.write('M849 D1\n\n');
      await pause(2000);
    } finally {
      await this.port.close();
    }
  }
}

import { type FontData, FontSource } from './types';

const system = (familyName: string, postscriptName: string): FontData => ({
  familyName,
  subfamilyName: 'Regular',
  postscriptName,
  source: FontSource.SYSTEM,
});

/** Where a platform keeps its symbols and its East Asian characters, in the order in which they are searched. */
export const PLATFORM_FALLBACKS: Record<string, FontData[]> = {
  win32: [
    system('Segoe UI', 'SegoeUI'),
    system('Segoe UI Symbol', 'SegoeUISymbol'),
    system('Segoe UI Emoji', 'SegoeUIEmoji'),
    system('Noto Emoji', 'NotoEmoji-Regular'),
    system('Microsoft YaHei', 'MicrosoftYaHei'),
    system('Microsoft JhengHei', 'MicrosoftJhengHeiRegular'),
    system('SimHei', 'SimHei'),
    system('STSong', 'STSong'),
    system('SimSun', 'SimSun'),
    system('Yu Gothic', 'YuGothic-Regular'),
    system('Malgun Gothic', 'MalgunGothic'),
    system('Arial Unicode MS', 'ArialUnicodeMS'),
  ],
  darwin: [
    system('Apple Symbols', 'AppleSymbols'),
    system('Noto Emoji', 'NotoEmoji-Regular'),
    system('PingFang SC', 'PingFangSC-Regular'),
    system('PingFang TC', 'PingFangTC-Regular'),
    system('STHeiti', 'STHeiti'),
    system('STSong', 'STSong'),
    system('SimSong', 'SimSong-Regular'),
    system('Toppan Bunkyu Gothic', 'ToppanBunkyuGothicPr6N-Regular'),
    system('Nanum Gothic', 'NanumGothic'),
    system('Arial Unicode MS', 'ArialUnicodeMS'),
  ],
};

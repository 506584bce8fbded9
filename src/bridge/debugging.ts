import { hostNow } from './host-operations';
import { path } from './paths';
import { sendSync } from './transport';

const saveToTemp = (text: string, name = `temp_${Date.now()}.txt`) => {
  const file = path.join(sendSync('APP_PATH', 'temp'), name);
  hostNow.write(file, text);
  console.info(file);
};

/** For the console of a page: what it works with, as a file. */
export const debugging = {
  SAVE_GCODE_TO_FILE: saveToTemp,
  SAVE_PROCESS_DATA_TO_FILE: (data: unknown, name?: string) => saveToTemp(JSON.stringify(data), name),
};

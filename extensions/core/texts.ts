/** What these packages say that the application doesn't. */
export default {
  en: {
    ext: {
      nothing_to_process: 'There is nothing on the canvas that can be processed in this mode.',
      no_diameter: 'Please enter the diameter or the perimeter of the workpiece first.',
      mode: {
        plane: 'Laser flatbed',
        cylinder: 'Rotary attachment',
        curve: 'Curved surface',
        conveyor: 'Conveyor feeder',
        relief: 'Embossment',
        screen_print: 'CMYK engraving',
        cut: 'Metal cutting',
        print: 'Garment printing',
      },
      setting: {
        serial_number: 'Serial number',
        version: 'Firmware',
        plug_in: 'Plug-in',
        save: 'Save',
        updating: 'Updating the firmware. Leave the device switched on.',
        restarted: 'The device has restarted with its new firmware.',
        network: 'Network',
        not_in_network: 'Not in a network',
        set_up: 'Set up',
        wrong_characters: 'The name can’t hold quotation marks.',
      },
      firmware: {
        installed: 'Installed: {version}',
        wrong: 'This file holds no firmware for this device.',
        failed: 'The firmware couldn’t be updated. Check the connection and try again.',
      },
      framing: {
        path: 'Path',
        rectangle: 'Rectangle',
        outline: 'Outline',
        light: 'Light',
        light_tip: 'With a little power the path can be seen on the material.',
      },
    },
  },
};

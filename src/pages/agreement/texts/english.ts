import type { AgreementTexts } from './types';

export const english: AgreementTexts = {
  language: 'en',
  labels: {
    header: 'Qarro Loomwork Terms and Policy',
    safety: 'Safety Terms',
    agree: 'I have read these terms and agree to them',
    confirm: 'Confirm',
    cancel: 'Cancel',
  },
  safety: [
    {
      title: 'EU/UK Important Notice',
      sections: [
        {
          paragraphs: [
            'Loomwork controls machines that cut, engrave and print with laser light, blades and heat. A mistake can cause fire, injure eyes and skin, or release harmful smoke. You are responsible for the place where the machine stands and for the people near it.',
          ],
        },
        {
          heading: 'Before you start a job',
          points: [
            'Follow the manual of your machine. It comes before anything that this program suggests.',
            'Keep the machine closed, or wear glasses made for the wavelength of your laser.',
            'Use extraction or a filter, and keep a fire extinguisher within reach.',
            'Only process materials that you know. PVC and other materials with chlorine release poisonous gas.',
          ],
        },
        {
          heading: 'While the machine works',
          points: [
            'Never leave it alone. Stop the job as soon as you see a flame.',
            'Keep children and animals away.',
            'Know where the emergency stop is. The stop button of this program does not replace it.',
          ],
        },
        {
          heading: 'In the European Union and the United Kingdom',
          paragraphs: [
            'Lasers are sorted into classes by EN 60825-1. An open machine of class 4 may only be used in a controlled area by people who have been instructed. Your employer, school or local authority may have further rules; please ask before you use the machine outside your home.',
          ],
        },
      ],
    },
    {
      title: 'LSO Training',
      sections: [
        {
          paragraphs: [
            'A laser safety officer (LSO) looks after the safe use of lasers in a company, school or workshop. Where lasers of class 3B or 4 are used at work, many countries require one.',
          ],
        },
        {
          heading: 'What an LSO does',
          points: [
            'Judges the dangers and marks off the area.',
            'Chooses protective glasses, covers and extraction.',
            'Instructs everybody who uses the machine, and repeats it every year.',
            'Keeps records of training, checks and accidents.',
          ],
        },
        {
          heading: 'Where to learn it',
          paragraphs: [
            'Courses are offered by accident insurers, chambers of commerce and accredited training centres. Choose one that deals with machines for materials, and keep its certificate with the papers of your machine.',
          ],
        },
      ],
    },
  ],
  privacy: {
    title: 'Privacy Policy',
    sections: [
      {
        paragraphs: [
          'Your work belongs to you. Loomwork keeps projects, settings and logs on this computer, in your own user folder.',
        ],
      },
      {
        heading: 'What is kept on this computer',
        points: [
          'Projects that you save, and copies that help to restore them after a crash.',
          'Your settings, the machines that you have used, and their network addresses.',
          'A log for each day, for the last seven days with use. Passwords and login tokens are masked in it.',
        ],
      },
      {
        heading: 'What may leave this computer',
        paragraphs: [
          'Without online services the program sends nothing. If services are set up, it contacts them for what you ask of it: signing in, synchronising projects, materials and designs, and updates. If reports are set up, errors and usage events are sent to the service named in the settings.',
        ],
      },
      {
        heading: 'Your choices',
        paragraphs: [
          'You can work without an account. Signing out ends synchronisation. Deleting the data folder removes everything that the program has kept; projects that you saved elsewhere stay.',
        ],
      },
    ],
  },
  service: {
    title: 'Terms of Service',
    sections: [
      {
        heading: 'Use',
        paragraphs: [
          'You may use Loomwork for private and commercial work. You decide what is made with it, and you make sure that it is allowed: that you hold the rights to the designs that you use, and that nothing illegal or dangerous is produced.',
        ],
      },
      {
        heading: 'Machines and materials',
        paragraphs: [
          'Suggested settings are starting points. Materials differ; test on a small piece first. You bear the risk for work pieces, machines and surroundings as far as the law allows.',
        ],
      },
      {
        heading: 'Online services',
        paragraphs: [
          'Services that need an account have terms of their own, which are shown when you sign up. They can change or end. Projects saved on your computer open without them.',
        ],
      },
      {
        heading: 'Liability',
        paragraphs: [
          'The program is provided as it is. Rights that the law gives you as a consumer, and liability for intent, gross negligence and injury, remain untouched.',
        ],
      },
      {
        heading: 'Changes',
        paragraphs: [
          'When these terms change, they are shown again at the next start, and you can accept or refuse them.',
        ],
      },
    ],
  },
};

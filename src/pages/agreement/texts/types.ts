export interface AgreementText {
  title: string;
  sections: { heading?: string; paragraphs?: string[]; points?: string[] }[];
}

export interface AgreementTexts {
  language: string;
  labels: { header: string; safety: string; agree: string; confirm: string; cancel: string };
  safety: [AgreementText, AgreementText];
  privacy: AgreementText;
  service: AgreementText;
}

// The longest texts and largest files that are accepted. Fields and file choosers of a page and the functions behind
// them read the same limits, so that the page takes nothing that the function refuses. Limits that only one domain uses
// stand with its rules.

/** Characters of a text. */
export const LONGEST = {
  /** Of a person or a company. */
  name: 200,
  newOrganizationName: 100,
  leadSourceName: 100,
  domain: 253,
  viewName: 80,
  conditionText: 2000,
  smsText: 1600,
  voicemailName: 100,
  mailReply: 20_000,
  eventTitle: 500,
  eventPlace: 500,
  meetingNotes: 20_000,
  documentComment: 4000,
  mailSubject: 998,
  mailText: 100_000,
  mailHtml: 400_000,
  chatTitle: 200,
  chatDraft: 100_000,
  sequenceName: 120,
  /** Name and description while they are edited. */
  sequenceText: 5000,
  /** The document behind a message, with all its marks. */
  messageDocument: 400_000,
  /** A user name, password or key for another company's service. */
  credential: 1000,
} as const;

export const PASSWORD_LENGTH = { least: 8, most: 128 } as const;

/** A member's picture stands in every loan of an officer, as a text. */
export const PORTRAIT = { pixels: 96, characters: 6 * 1024 } as const;

const PICTURES = ["image/png", "image/jpeg", "image/webp", "image/svg+xml"];

/** What pages may upload, by purpose. A hosted deployment takes 20 MB at once. */
export const UPLOADS = {
  squareLogo: { types: PICTURES, bytes: 20_000_000 },
  textLogo: { types: PICTURES, bytes: 20_000_000 },
  csvImport: { types: ["text/csv"], bytes: 20_000_000 },
  findings: { types: ["application/pdf", "text/xml", "application/xml"], bytes: 20_000_000 },
  document: { types: ["application/pdf"], bytes: 20_000_000 },
  voicemail: { types: ["audio/wav"], bytes: 10_485_760 },
  smsMedia: {
    types: [
      "image/jpeg",
      "image/png",
      "image/gif",
      "audio/mpeg",
      "audio/amr",
      "audio/mp4",
      "video/mp4",
      "video/3gpp",
      "application/pdf",
    ],
    bytes: 5_000_000,
  },
} as const satisfies Record<string, { types: readonly string[]; bytes: number }>;

export type UploadPurpose = keyof typeof UPLOADS;

/** How a document is obtained: uploaded, written and signed by the borrower in a form, or fetched from a provider. */
export type DocumentAcquisition =
  | { mode: "upload" }
  | { mode: "borrower_form" }
  | { mode: "automatic"; capability: "income_employment" };

export interface DocumentField {
  key: string;
  label: string;
  /** One sentence on what the field holds. */
  description: string;
  type: "text" | "number" | "date" | "boolean" | "enum";
  /** The allowed values of an enumeration, in order. */
  options?: readonly string[];
  optional?: boolean;
}

interface NumberDocumentOption {
  key: string;
  label: string;
  description: string;
  type: "number";
  min: number;
  max: number;
  defaultValue: number;
}

interface SelectDocumentOption {
  key: string;
  label: string;
  description: string;
  type: "select";
  defaultValue: string;
  choices: readonly { value: string; label: string; description: string }[];
}

/** A setting that a condition makes for each document it asks for. */
export type DocumentOption = NumberDocumentOption | SelectDocumentOption;

export type DocumentOptionValues = Record<string, string | number>;

export interface SupportingDocumentDefinition {
  name: string;
  shortTitle: string;
  description: string;
  version: number;
  /** Uploaded when absent. */
  acquisition?: DocumentAcquisition;
  options: readonly DocumentOption[];
  fields: readonly DocumentField[];
  /** Short name of a received document, from its field values. */
  displayName?: (fields: Readonly<Record<string, unknown>>) => string | undefined;
}

export interface Translation {
  content: string;
  detectedSourceLanguage?: string;
  provider: "browser" | "parlon";
  /** How the translation is spoken, in letters of the reader's script */
  pronunciation?: string;
}

/** What one gets in place of a translation. */
export interface FailedTranslation {
  error: unknown;
}

export type Translate = (
  text: string,
  source: string,
  target: string,
  signal?: AbortSignal,
) => Promise<Translation | FailedTranslation>;

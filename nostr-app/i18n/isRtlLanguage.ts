const RTL_LANGUAGES: readonly string[] = ["ar", "fa"];

/** Whether a language of the interface is written from right to left. */
export function isRtlLanguage(language: string | undefined): boolean {
  return RTL_LANGUAGES.includes(language?.split("-")[0] ?? "");
}

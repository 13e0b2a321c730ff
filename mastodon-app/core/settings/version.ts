/** Year, month and day of the build, and the state of the code that it was made from. */
export function getVersionText(): string {
  const { BUILD_DATE: date, COMMIT_HASH: commit } = import.meta.env;
  return [String(date ?? "").replaceAll("-", "."), commit].filter(Boolean).join(".");
}

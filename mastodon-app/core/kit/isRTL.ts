/** Whether the interface reads from right to left at this moment. */
export function isRTL(): boolean {
  return document.documentElement.dir === "rtl";
}

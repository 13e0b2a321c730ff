const readField = (value: unknown, name: string): unknown =>
  typeof value === "object" && value !== null ? Reflect.get(value, name) : undefined;

/** What the frame of a post tells of itself; nothing of what others say. */
export function readXReport(data: unknown): { isRendered?: boolean; height?: number } {
  const report = readField(data, "twttr.embed");
  const method = readField(report, "method");
  if (method === "twttr.private.rendered") return { isRendered: true };
  const params = readField(report, "params");
  const height = Array.isArray(params) ? readField(params[0], "height") : undefined;
  const isSize = method === "twttr.private.resize" && typeof height === "number" && Number.isFinite(height);
  return isSize ? { height } : {};
}

import { settings } from "../../settings.ts";

/** Where the requests to a server go, from its name. */
export function serverURL(server: string): string {
  const isPractice = settings.MIRELO_PRACTICE && /(^|\.)localhost(:\d+)?$/.test(server);
  return `${isPractice ? "http" : "https"}://${server}`;
}

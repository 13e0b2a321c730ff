import { toUnicode } from "../../util/domain.ts";

export interface Handle {
  /** "ann" */
  user: string;
  /** "@bücher.example"; empty for people of the server that was asked */
  domain: string;
  /** "@ann" or "ann@bücher.example" */
  title: string;
}

/** An account's address as people read it. */
export function readHandle(acct: string, instance?: string): Handle {
  const [user = "", ...rest] = toUnicode(acct).split("@");
  const host = instance ? toUnicode(instance) : rest.join("@");
  const domain = host && `@${host}`;
  return { user, domain, title: domain ? user + domain : `@${user}` };
}

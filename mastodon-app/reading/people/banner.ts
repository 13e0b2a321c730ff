import type { mastodon } from "masto";

/** The kit's types know no descriptions of profile pictures. */
export type PicturedAccount = mastodon.v1.Account & {
  avatarDescription?: string | null;
  headerDescription?: string | null;
};

export interface Banner {
  url?: string;
  staticUrl?: string;
  /** The account has no banner of its own. */
  isAvatar: boolean;
  description?: string;
}

/** Older servers name a picture of their own where an account has none. */
export const isPresent = (url: string | null | undefined): url is string =>
  Boolean(url) && !/missing\.png$/.test(url ?? "");

/** The picture at an account's head; its avatar where it has given none. */
export function getBanner(info: PicturedAccount): Banner {
  const { header, headerStatic, headerDescription, avatar, avatarStatic } = info;
  const isAvatar = !isPresent(header) && isPresent(avatar);
  const [url, staticUrl] = isAvatar ? [avatar, avatarStatic] : [header, headerStatic];
  return {
    url: isPresent(url) ? url : undefined,
    staticUrl: isPresent(staticUrl) ? staticUrl : undefined,
    isAvatar,
    // The avatar itself stands below, with its own.
    description: (!isAvatar && headerDescription) || undefined,
  };
}

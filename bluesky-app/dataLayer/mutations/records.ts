import { buildCdnUrl } from "../../core/dataHelpers.ts";
import type { ProfileRecord } from "../../core/wire.ts";

/** An uploaded image as a record names it. */
export type Image = NonNullable<ProfileRecord["avatar"]>;

/** Puts a new image into a record, or takes the old one out; a new one counts more. */
export function changeImage<Name extends "avatar" | "banner">(
  record: { [K in Name]?: Image },
  name: Name,
  { image, remove }: { image: Image | null; remove?: boolean },
): void {
  if (image) record[name] = image;
  else if (remove) delete record[name];
}

/** Where a changed image is shown from; empty when there is none any more, absent when it stays. */
export function changedImageUrl(
  kind: "avatar" | "banner",
  did: string | undefined,
  { image, remove }: { image: Image | null; remove?: boolean },
): string | undefined {
  const cid = image && "ref" in image ? image.ref.$link : undefined;
  if (did && cid) return buildCdnUrl(kind, did, cid);
  return remove && !image ? "" : undefined;
}

/** Leaves out members without a value, so that a merge doesn't wipe what stays as it was. */
export function definedMembers<T extends object>(members: T): Partial<T> {
  return Object.fromEntries(Object.entries(members).filter(([, value]) => value !== undefined)) as Partial<T>;
}

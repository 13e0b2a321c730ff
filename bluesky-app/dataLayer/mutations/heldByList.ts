import type { Profile } from "../../core/wire.ts";

type HoldingList = NonNullable<Profile["viewer"]>["mutedByList"];

/** The account is muted or blocked through a moderation list, and only the list can let it go. */
export class HeldByListError extends Error {
  override name = "HeldByListError";
  readonly list: HoldingList;

  constructor(list: HoldingList) {
    super("A moderation list holds this account");
    this.list = list;
  }
}

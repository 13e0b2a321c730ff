import type { PostView } from "../../../core/wire.ts";
import type { DataLayer } from "../../../dataLayer/dataLayer.ts";
import type { IdentityResolver } from "../../../network/atproto.ts";
import type { Composition } from "./composition.ts";

/** What the parts of the composer know of the whole. */
export interface Composer {
  readonly composition: Composition;
  readonly dataLayer: DataLayer;
  readonly identityResolver: IdentityResolver;
  readonly replyTo: PostView | null;
  readonly replyRoot: PostView | null;
  /** Draws now, not with the next frame, and writes every post's text into its field. */
  drawTexts(): void;
  /** Gives the active post's field the keyboard. */
  focusActivePost(): void;
  /** Brings what the user has just added to a post into view. */
  revealMedia(postId: string): void;
  close(): Promise<void>;
}

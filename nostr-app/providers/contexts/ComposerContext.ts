import { type ComponentType, createContext, useContext } from "react";
import type { EmojiInfo } from "../../services/events/emojis.ts";
import type { Stuff } from "../../services/threads/stuff.ts";

export interface PostEditorRequest {
  /** What the post answers. */
  parentStuff?: Stuff;
  defaultContent?: string;
  /** Relays that the post is for. */
  openFrom?: string[];
  /** Makes the post a highlight of this text of `parentStuff`. */
  highlightedText?: string;
}

/** What notes open of the composer, which is made above them. What is missing isn't there, and isn't offered. */
export interface Composer {
  openPostEditor?: (request: PostEditorRequest) => void;
  /** All emoji there are. Calls back without one when the user has chosen none. */
  ExpressionPicker?: ComponentType<{ onEmojiClick: (emoji?: string | EmojiInfo) => void }>;
}

export const ComposerContext = createContext<Composer>({});

export const useComposer = () => useContext(ComposerContext);

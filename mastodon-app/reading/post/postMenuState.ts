import { createContext } from "preact";
import { useContext } from "preact/hooks";

/** What the parts of a post know of its menu */
export interface PostMenuState {
  isOpen: boolean;
  /** Under a button or link of the post, not at the pointer */
  isUnderButton: boolean;
  openUnder: (button: HTMLElement) => void;
  showHistory: () => void;
}

export const PostMenuContext = createContext<PostMenuState>({
  isOpen: false,
  isUnderButton: false,
  openUnder: () => {},
  showHistory: () => {},
});

export const usePostMenu = () => useContext(PostMenuContext);

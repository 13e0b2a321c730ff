import { useAtomValue } from "jotai";
import { type EmojiCategory, loadEmojiCatalog, peekEmojiCatalog } from "../../services/emoji/emojiCatalog.ts";
import { type EmojiCollections, emojiCollectionsAtom } from "../../services/emoji/emojiCollectionsAtom.ts";
import { useLookup } from "./useLookup.ts";

const NONE: EmojiCategory[] = [];

/** All emoji there are: characters by their category, and the user's own. */
export function useEmojiCollections(): Pick<EmojiCollections, "standalone" | "packs"> & {
  nativeCategories: EmojiCategory[];
  nativeLoading: boolean;
  /** The characters could not be had. They come once the network is back. */
  isNativeMissing: boolean;
} {
  const { standalone, packs } = useAtomValue(emojiCollectionsAtom);
  const { isFetching, value: catalog = peekEmojiCatalog() } = useLookup("catalog", loadEmojiCatalog);
  return {
    nativeCategories: catalog?.categories ?? NONE,
    nativeLoading: isFetching && !catalog,
    isNativeMissing: !isFetching && !catalog,
    standalone,
    packs,
  };
}

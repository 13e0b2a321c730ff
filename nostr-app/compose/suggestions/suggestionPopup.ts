import { shift } from "@floating-ui/dom";
import type { PluginKey } from "@tiptap/pm/state";
import { ReactRenderer } from "@tiptap/react";
import { exitSuggestion, type SuggestionOptions, type SuggestionProps } from "@tiptap/suggestion";
import type { ComponentType, Ref } from "react";
import { suggestionPopupController } from "../editor/suggestionPopupController.ts";
import type { SuggestionListHandle } from "./SuggestionList.tsx";

export interface SuggestedItems<Item, Picked> {
  ref?: Ref<SuggestionListHandle>;
  items: Item[];
  /** What stands behind the sign. */
  query: string;
  command: (picked: Picked) => void;
}

const SEARCH_AGAIN_MS = 1000;

/**
 * Shows a list below the cursor while its trigger is being typed. The list hangs on the page's body, but belongs to the
 * window with the editor: presses in it are none beside the window.
 * @param searchAgain finds what has only become known since the last letter, as long as there is nothing to show.
 */
export function createSuggestionPopup<Item, Picked>(
  List: ComponentType<SuggestedItems<Item, Picked>>,
  pluginKey: PluginKey,
  searchAgain?: (query: string) => Promise<Item[]>,
): Pick<SuggestionOptions<Item, Picked>, "render" | "floatingUi"> {
  const render: SuggestionOptions<Item, Picked>["render"] = () => {
    let renderer: ReactRenderer<SuggestionListHandle, SuggestedItems<Item, Picked>> | undefined;
    let ended = new AbortController();
    let newest: SuggestionProps<Item, Picked> | undefined;

    /** What was found stays until there is more. */
    function show(props: SuggestionProps<Item, Picked>): void {
      newest = props;
      const { items, query, command, loading } = props;
      const shown = loading ? (renderer?.props.items ?? []) : items;
      renderer?.updateProps({ items: shown, query, command });
      suggestionPopupController.isSuggestionPopupOpen = shown.length > 0;
    }

    async function showLateItems(): Promise<void> {
      const before = newest;
      if (!searchAgain || !before || before.loading || before.items.length > 0) return;
      const items = await searchAgain(before.query).catch(() => []);
      // Whoever isn't writing any more may read a question that it would lie over.
      if (newest === before && before.editor.view.hasFocus() && items.length > 0) show({ ...before, items });
    }

    return {
      onStart(props) {
        const { editor, query, command, mount } = props;
        ended = new AbortController();
        const { signal } = ended;
        renderer = new ReactRenderer(List, {
          editor,
          props: { items: [], query, command },
          className: "suggestion-popup",
        });
        const unmount = mount(renderer.element);
        signal.addEventListener("abort", unmount);
        const searching = setInterval(showLateItems, SEARCH_AGAIN_MS);
        signal.addEventListener("abort", () => clearInterval(searching));
        const close = () => exitSuggestion(editor.view, pluginKey);
        suggestionPopupController.addEventListener("closeSuggestionPopup", close, { signal });
      },
      onUpdate: show,
      onKeyDown: ({ event }) => event.key !== "Escape" && (renderer?.ref?.onKeyDown({ event }) ?? false),
      onExit() {
        ended.abort();
        renderer?.destroy();
        renderer = newest = undefined;
        suggestionPopupController.isSuggestionPopupOpen = false;
      },
    };
  };
  return { render, floatingUi: { middleware: [shift({ padding: 8 })] } };
}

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

/**
 * Shows a list below the cursor while its trigger is being typed. The list hangs on the page's body, but belongs to the
 * window with the editor: presses in it are none beside the window.
 */
export function createSuggestionPopup<Item, Picked>(
  List: ComponentType<SuggestedItems<Item, Picked>>,
  pluginKey: PluginKey,
): Pick<SuggestionOptions<Item, Picked>, "render" | "floatingUi"> {
  const render: SuggestionOptions<Item, Picked>["render"] = () => {
    let renderer: ReactRenderer<SuggestionListHandle, SuggestedItems<Item, Picked>> | undefined;
    let ended = new AbortController();

    /** What was found stays until there is more. */
    function show({ items, query, command, loading }: SuggestionProps<Item, Picked>): void {
      const shown = loading ? (renderer?.props.items ?? []) : items;
      renderer?.updateProps({ items: shown, query, command });
      suggestionPopupController.isSuggestionPopupOpen = shown.length > 0;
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
        const close = () => exitSuggestion(editor.view, pluginKey);
        suggestionPopupController.addEventListener("closeSuggestionPopup", close, { signal });
      },
      onUpdate: show,
      onKeyDown: ({ event }) => event.key !== "Escape" && (renderer?.ref?.onKeyDown({ event }) ?? false),
      onExit() {
        ended.abort();
        renderer?.destroy();
        renderer = undefined;
        suggestionPopupController.isSuggestionPopupOpen = false;
      },
    };
  };
  return { render, floatingUi: { middleware: [shift({ padding: 8 })] } };
}

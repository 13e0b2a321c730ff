import "@github/text-expander-element";
import type { TextExpanderChangeEvent, TextExpanderResult } from "@github/text-expander-element";
import { type ComponentChildren, createElement } from "preact";
import { forwardRef } from "preact/compat";
import { useEffect, useImperativeHandle, useRef } from "preact/hooks";
import { clientApi } from "../../core/api/clients.ts";
import { isRTL } from "../../core/kit/isRTL.ts";
import { isComposingKey } from "../../core/util/isComposingKey.ts";
import { getCustomEmojis } from "../emoji/customEmojis.ts";
import { replaceText, type TextField } from "./insertTextAtCursor.ts";
import { listSuggestions } from "./suggestions.ts";
import type { SheetTrigger } from "./triggers.ts";
import "./SuggestionExpander.css";

const EDGE_PX = 16;

export interface SuggestionExpanderHandle {
  setStyle(style: Partial<CSSStyleDeclaration>): void;
  /** Whether its menu is open. */
  activated(): boolean;
}

export interface SuggestionExpanderProps {
  /** The signs that begin a word to complete, separated by blanks */
  keys: string;
  class?: string;
  /** Opens a sheet with more to choose from; without it the menu offers none. */
  onTrigger?: (trigger: SheetTrigger) => void;
  /** The field, and what lies around it */
  children: ComponentChildren;
}

let menu: HTMLElement | undefined;

/** Only one field has the keyboard, so one menu serves them all. */
function fillMenu(options: HTMLElement[]): HTMLElement {
  menu ??= Object.assign(document.createElement("ul"), { className: "suggestion-menu", role: "listbox" });
  menu.replaceChildren(...options);
  // Where it stood last time is of no use to the next word.
  menu.removeAttribute("style");
  return menu;
}

/** A field in a sheet that is still opening moves on, and would leave its menu behind. */
async function whenAtRest(field: Element): Promise<void> {
  const moving = document.getAnimations().filter(({ effect }) => {
    const isAround = effect instanceof KeyframeEffect && effect.target?.contains(field);
    return isAround && effect.getComputedTiming().endTime !== Infinity;
  });
  await Promise.allSettled(moving.map(({ finished }) => finished));
}

/** Keeps the menu inside what is seen of the window: some phones lay their keyboard over it. */
function placeMenu(): void {
  if (!menu?.isConnected) return;
  const { right, left, bottom, height } = menu.getBoundingClientRect();
  if (right > innerWidth) {
    menu.style.left = isRTL() ? "auto" : `${Math.max(EDGE_PX, left - (right - innerWidth) - EDGE_PX)}px`;
    if (isRTL()) menu.style.right = `${EDGE_PX}px`;
  }
  const lineHeight = 32;
  const { offsetTop: top, height: shownHeight } = visualViewport ?? { offsetTop: 0, height: innerHeight };
  if (bottom > top + shownHeight) {
    menu.style.top = `${Math.max(top, bottom - 2 * height - lineHeight)}px`;
  }
}

/** Offers people, hashtags and emoji under the caret while their names are typed into the field inside. */
export const SuggestionExpander = forwardRef<SuggestionExpanderHandle, SuggestionExpanderProps>(
  function SuggestionExpander({ keys, class: className, onTrigger, children }, ref) {
    const element = useRef<HTMLElement & { dismiss(): void }>(null);
    const isActive = useRef(false);
    const typed = useRef({ key: "", text: "" });
    const newestTrigger = useRef(onTrigger);
    newestTrigger.current = onTrigger;

    useImperativeHandle(
      ref,
      () => ({
        setStyle: (style) => void Object.assign(element.current?.style ?? {}, style),
        activated: () => isActive.current,
      }),
      [],
    );

    useEffect(() => {
      // The first shortcode then finds its emoji at once.
      void getCustomEmojis(clientApi().instance).catch(() => {});
      const expander = element.current;
      if (!expander) return;

      async function suggest(around: Element, key: string, text: string): Promise<TextExpanderResult> {
        const options = await listSuggestions(key, text, Boolean(newestTrigger.current)).catch(() => []);
        await whenAtRest(around);
        const isWanted = typed.current.key === key && typed.current.text === text;
        // Any answer would close the menu of the word as it stands by now.
        if (!isWanted) return new Promise(() => {});
        if (options.length === 0) return { matched: false };
        return { matched: true, fragment: fillMenu(options) };
      }

      function handleChange(event: Event) {
        const { detail } = event as TextExpanderChangeEvent;
        if (!detail || !expander) return;
        const { key, text, provide } = detail;
        typed.current = { key, text };
        provide(suggest(expander, key, text));
      }

      function handleValue(event: Event) {
        // The kit would write the whole field anew, and nothing could be undone.
        event.preventDefault();
        const { item } = (event as CustomEvent<{ item: HTMLElement }>).detail;
        const field = expander?.querySelector<TextField>("textarea, input");
        if (!field) return;
        const { key, text } = typed.current;
        const start = field.value.lastIndexOf(key + text, field.selectionEnd ?? undefined);
        const end = start + key.length + text.length;
        expander?.dismiss();
        if (start < 0) return;
        if (item.dataset.more === undefined) {
          replaceText(field, start, end, `${item.dataset.value} `);
          return;
        }
        // What is chosen in the sheet takes the place of the word; without a choice the word stays.
        field.setSelectionRange(start, end);
        const name = key === ":" ? "custom-emojis" : "mention";
        newestTrigger.current?.({ name, defaultSearchTerm: text });
      }

      const handleActivate = () => {
        isActive.current = true;
        requestAnimationFrame(placeMenu);
      };
      const handleDeactivate = () => {
        isActive.current = false;
      };
      /** Whether the marked suggestion is what stands there already. */
      const isWhole = () => {
        const { key, text } = typed.current;
        const marked = expander.querySelector<HTMLElement>('[role=option][aria-selected="true"]');
        return marked?.dataset.value?.toLowerCase() === `${key}${text}`.toLowerCase();
      };
      /**
       * Keys of an input method choose nothing, nor does the one that sends the text as it stands. Behind a whole name Enter
       * ends the line.
       */
      const keepText = (event: KeyboardEvent) => {
        if (isComposingKey(event)) event.stopPropagation();
        else if (event.key === "Enter" && (event.ctrlKey || isWhole())) expander.dismiss();
      };
      expander.addEventListener("text-expander-change", handleChange);
      expander.addEventListener("text-expander-value", handleValue);
      expander.addEventListener("text-expander-activate", handleActivate);
      expander.addEventListener("text-expander-deactivate", handleDeactivate);
      expander.addEventListener("keydown", keepText, true);
      return () => {
        expander.removeEventListener("text-expander-change", handleChange);
        expander.removeEventListener("text-expander-value", handleValue);
        expander.removeEventListener("text-expander-activate", handleActivate);
        expander.removeEventListener("text-expander-deactivate", handleDeactivate);
        expander.removeEventListener("keydown", keepText, true);
        // The kit's copy of the field, by which it places the menu, listens to the page until the field is out of memory. Side
        // by side, each would keep the other there, and the whole sheet with them.
        expander.querySelector(":is(textarea, input) + [aria-hidden]")?.remove();
      };
    }, []);

    return createElement("text-expander", { ref: element, keys, class: className }, children);
  },
);

import { effect, ReactiveStore, Signal } from "../../core/signals.ts";
import { loadOnce } from "../../core/utils.ts";
import { askUntilAnswered, loadNeededModule } from "../../network/api.ts";
import { Component } from "../../ui/drawing/component.ts";
import { Connection } from "../../ui/drawing/connection.ts";

type Kits = [sanitizer: typeof import("dompurify").default, renderer: import("marked").Marked];

/** Longer than what anybody reads before they install something. Some kinds of markup take seconds to draw. */
const MAX_LENGTH = 30_000;
/** Of a paragraph with emphasis or struck words, for each mark of which all the rest is searched. */
const MAX_EMPHASISED_LENGTH = 2500;

/** For each turn the browser may have to search for a font. Texts with words of two scripts have one every six letters. */
const MAX_SCRIPT_TURNS = 2000;

/** Roughly: the alphabets of Europe are one, and so is all that Chinese, Japanese and Korean are written in. */
function getScript(letter: string): number {
  const code = letter.codePointAt(0) ?? 0;
  if (code < 0x590 || (code >= 0x1e00 && code < 0x2000)) return 0;
  return code >= 0x2e80 && code < 0x10000 ? 1 : code >> 7;
}

function findReadableLength(text: string): number {
  let script = 0;
  let turns = 0;
  for (const { 0: letter, index } of text.slice(0, MAX_LENGTH).matchAll(/\p{L}/gu)) {
    const next = getScript(letter);
    if (next !== script && ++turns > MAX_SCRIPT_TURNS) return index;
    script = next;
  }
  return MAX_LENGTH;
}

/** Both kits are large and seldom needed. */
const loadKits = loadOnce(async (): Promise<Kits> => {
  const [sanitizer, { Marked }] = await Promise.all([
    loadNeededModule(() => import("dompurify")),
    loadNeededModule(() => import("marked")),
  ]);
  const renderer = new Marked({
    tokenizer: {
      // Every row is filled up to the width of the first one, so that some kilobytes can ask for millions of cells.
      table(source) {
        const [table = "", head = ""] = this.rules.block.table.exec(source) ?? [];
        const cells = (head.split("|").length - 1) * table.split("\n").length;
        return cells > table.length ? undefined : false;
      },
      emStrong(_source, paragraph) {
        return paragraph.length > MAX_EMPHASISED_LENGTH ? undefined : false;
      },
      del(_source, paragraph) {
        return paragraph.length > MAX_EMPHASISED_LENGTH ? undefined : false;
      },
    },
  });
  return [sanitizer.default, renderer];
});

/** The text is a stranger's and stands in the client's own page: it must not restyle or cover it, nor ask for secrets. */
const FORBIDDEN = { FORBID_TAGS: ["style", "form"], FORBID_ATTR: ["style", "class", "popover"] };

/** Not "a": each further one ends the last, and a link around a heading or a picture must stay one. */
const REOPENED_TAGS = "b|big|code|em|font|i|nobr|s|small|strike|strong|tt|u";
const REOPENED_TAG = new RegExp(`<(/?)(${REOPENED_TAGS})(?=[\\s/>])`, "gi");
const STAND_IN_PREFIX = "read-me-";
const SANITIZING = {
  ...FORBIDDEN,
  CUSTOM_ELEMENT_HANDLING: { tagNameCheck: new RegExp(`^${STAND_IN_PREFIX}(${REOPENED_TAGS})$`) },
  RETURN_DOM_FRAGMENT: true as const,
};

/** Nobody nests a text like this. Browsers lay out as deep as the markup goes, and from some thousands on their page ends. */
const MAX_DEPTH = 300;

function cutDepth(fragment: DocumentFragment): void {
  const depths = new Map<Node | null, number>();
  for (const element of fragment.querySelectorAll("*")) {
    const depth = (depths.get(element.parentNode) ?? 0) + 1;
    depths.set(element, depth);
    if (depth > MAX_DEPTH) element.remove();
  }
}

/**
 * HTML opens these tags again in each further block until somebody closes them, so that some kilobytes can ask for
 * millions of elements. While the markup is read, others stand in for them.
 */
function readMarkup(markup: string, sanitizer: Kits[0]): DocumentFragment {
  const withStandIns = markup.replace(REOPENED_TAG, `<$1${STAND_IN_PREFIX}$2`);
  const fragment = sanitizer.sanitize(withStandIns, SANITIZING) ?? new DocumentFragment();
  cutDepth(fragment);
  for (const standIn of fragment.querySelectorAll("*")) {
    if (!standIn.localName.startsWith(STAND_IN_PREFIX)) continue;
    const element = standIn.ownerDocument.createElement(standIn.localName.slice(STAND_IN_PREFIX.length));
    for (const { name, value } of standIn.attributes) element.setAttribute(name, value);
    element.append(...standIn.childNodes);
    standIn.replaceWith(element);
  }
  return fragment;
}

/** A Markdown text as sanitised markup. */
export class RenderedMarkdown extends Component {
  static observedAttributes = ["content"];
  #state:
    | (ReactiveStore & { $content: Signal.State<string>; $dependencies: Signal.State<Kits | null> })
    | null = null;
  #connection = new Connection();

  connectedCallback(): void {
    if (!this.isConnected) return;
    this.#state ??= Object.assign(new ReactiveStore("rendered-markdown"), {
      $content: new Signal.State(this.getAttribute("content") ?? ""),
      $dependencies: new Signal.State<Kits | null>(null),
    });
    const { $content, $dependencies } = this.#state;
    askUntilAnswered(loadKits).then(
      (kits) => $dependencies.set(kits),
      (error: unknown) => console.warn("[rendered-markdown] could not load its kits", error),
    );
    this.#connection.add(
      effect(() => {
        const kits = $dependencies.get();
        if (!kits) return;
        const [sanitizer, renderer] = kits;
        const content = $content.get();
        const length = findReadableLength(content);
        const text = content.length > length ? `${content.slice(0, length)}…` : content;
        const markup = renderer.parse(text, { async: false });
        this.replaceChildren(readMarkup(markup, sanitizer));
      }),
    );
    // Links of the text are the browser's to follow, not the client's to route.
    for (const type of ["click", "auxclick"] as const) {
      this.#connection.listen(this, type, (event) => {
        if (event.target instanceof Element && event.target.closest("a")) event.stopPropagation();
      });
    }
  }

  disconnectedCallback(): void {
    this.#connection.end();
  }

  attributeChangedCallback(_name: string, before: string | null, after: string | null): void {
    if (this.#state && before !== after) this.#state.$content.set(after ?? "");
  }
}
RenderedMarkdown.register();

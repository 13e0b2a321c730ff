import { effect, ReactiveStore, Signal } from "../../core/signals.ts";
import { loadOnce } from "../../core/utils.ts";
import { askUntilAnswered, loadNeededModule } from "../../network/api.ts";
import { Component } from "../../ui/drawing/component.ts";
import { Connection } from "../../ui/drawing/connection.ts";

type Kits = [sanitizer: typeof import("dompurify").default, renderer: import("marked").Marked];

/** Longer than what anybody reads before they install something. Some kinds of markup take seconds to draw. */
const MAX_LENGTH = 30_000;
/** Of a paragraph with emphasis, for each mark of which all the rest is searched. */
const MAX_EMPHASISED_LENGTH = 5000;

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
    },
  });
  return [sanitizer.default, renderer];
});

/** The text is a stranger's and stands in the client's own page: it must not restyle or cover it, nor ask for secrets. */
const FORBIDDEN = { FORBID_TAGS: ["style", "form"], FORBID_ATTR: ["style", "class", "popover"] };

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
        const text = content.length > MAX_LENGTH ? `${content.slice(0, MAX_LENGTH)}…` : content;
        const markup = renderer.parse(text, { async: false });
        this.innerHTML = sanitizer.sanitize(markup, FORBIDDEN);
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

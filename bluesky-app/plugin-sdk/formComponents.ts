/*
 * Builds the input elements of a settings row inside a given container and turns their events into
 * plain values for the plugin's callbacks. Each component creates its element in the constructor
 * and keeps it in `el`, where the setters write attributes, text or children. The setters return
 * the component, so calls can be chained. A dropdown needs its options before its value, because
 * the choice is stored on the options themselves.
 */
import type { EventHandler, VirtualEl } from "./virtualEl.ts";

/** The controls of a settings row. */

type ValueCallback = (value: string) => unknown;

/**
 * Unwraps the event, so that a callback gets the text itself, or the empty text when the target
 * carries no value.
 */
const withValue =
  (callback: ValueCallback): EventHandler =>
  ({ target }) =>
    callback(target.value ?? "");

export class TextComponent {
  readonly el: VirtualEl;

  constructor(container: VirtualEl) {
    this.el = container.createEl("input", { cls: "setting-item-text-input", attr: { type: "text" } });
  }

  setValue(value: unknown): this {
    // Null and undefined become the empty text, but 0 and false are kept as "0" and "false".
    this.el.setAttr("value", String(value ?? ""));
    return this;
  }

  setPlaceholder(text: string): this {
    this.el.setAttr("placeholder", text);
    return this;
  }

  onChange(callback: ValueCallback): this {
    this.el.onChange(withValue(callback));
    return this;
  }
}

export class TextAreaComponent {
  readonly el: VirtualEl;

  constructor(container: VirtualEl) {
    this.el = container.createEl("textarea", { cls: "setting-item-textarea" });
  }

  setValue(value: unknown): this {
    // A textarea holds its value as content, not in an attribute.
    this.el.setText(value);
    return this;
  }

  setPlaceholder(text: string): this {
    this.el.setAttr("placeholder", text);
    return this;
  }

  onChange(callback: ValueCallback): this {
    this.el.onChange(withValue(callback));
    return this;
  }
}

export class ToggleComponent {
  readonly el: VirtualEl;

  constructor(container: VirtualEl) {
    this.el = container.createEl("toggle-switch", { cls: "setting-item-toggle" });
  }

  setValue(isOn: unknown): this {
    // On is the attribute being present, even with an empty text, so off has to remove it.
    if (isOn) this.el.setAttr("checked", "");
    else delete this.el.attrs.checked;
    return this;
  }

  onChange(callback: (isOn: boolean) => unknown): this {
    this.el.onChange(({ target }) => callback(target.checked ?? false));
    return this;
  }
}

export class DropdownComponent {
  readonly el: VirtualEl;

  constructor(container: VirtualEl) {
    this.el = container.createEl("select", { cls: "setting-item-dropdown" });
  }

  addOption(value: string, label: string): this {
    this.el.createEl("option", { text: label, attr: { value } });
    return this;
  }

  addOptions(labels: Record<string, string>): this {
    // Keys that look like whole numbers come first, in ascending order: `{ b, 2, 1 }` gives 1, 2,
    // b.
    for (const [value, label] of Object.entries(labels)) this.addOption(value, label);
    return this;
  }

  /**
   * Affects the options added so far. The comparison is strict, so the number 5 doesn't select
   * "5", and a value without a match leaves none selected.
   */
  setValue(value: unknown): this {
    for (const option of this.el.children) {
      // Children can also be text nodes, which have no tag.
      if (!("tag" in option) || option.tag !== "option") continue;
      if (option.attrs.value === value) option.setAttr("selected", "");
      else delete option.attrs.selected;
    }
    return this;
  }

  onChange(callback: ValueCallback): this {
    this.el.onChange(withValue(callback));
    return this;
  }
}

export class ButtonComponent {
  readonly el: VirtualEl;

  constructor(container: VirtualEl) {
    this.el = container.createEl("button", { cls: "rounded-button" });
  }

  setButtonText(text: string): this {
    this.el.setText(text);
    return this;
  }

  /** Marks the button as the one that matters most. */
  setCta(): this {
    this.el.addClass("rounded-button-primary");
    return this;
  }

  onClick(callback: EventHandler): this {
    this.el.onClick(callback);
    return this;
  }
}

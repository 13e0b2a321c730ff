import { type Component, options } from "preact";

declare module "preact" {
  interface Options {
    /** Preact's own hook before a component is drawn, the one that its hooks build on. */
    __r?(vnode: VNode): void;
  }
  interface VNode {
    __c?: Component | null;
  }
}

const readers = new Set<Component>();
let drawing: Component | null = null;

const { __r: beforeDrawing, diffed, unmount } = options;

options.__r = (vnode) => {
  drawing = vnode.__c ?? null;
  beforeDrawing?.(vnode);
};

options.diffed = (vnode) => {
  drawing = null;
  diffed?.(vnode);
};

options.unmount = (vnode) => {
  if (vnode.__c) readers.delete(vnode.__c);
  unmount?.(vnode);
};

/** Remembers that what is being drawn depends on the language. */
export function noteLanguageReader(): void {
  if (drawing) readers.add(drawing);
}

/** Draws again every component that depends on the language, also inside others that think nothing has changed. */
export function redrawLanguageReaders(): void {
  for (const component of readers) component.forceUpdate();
}

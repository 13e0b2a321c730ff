import { kebabCase } from "../../core/utils.ts";

/** The base of every element of the client: it gives the class its tag. Content lives in ordinary child nodes. */
export class Component extends HTMLElement {
  /**
   * Defines the class under the kebab-case form of its own name; each element's module calls it once. The build shortens
   * names, and gives this one as it was written.
   */
  static register(this: CustomElementConstructor, className: string = this.name): void {
    const tag = kebabCase(className);
    try {
      customElements.define(tag, this);
    } catch (error) {
      console.error(`Could not register component ${tag}`, error);
      throw error;
    }
  }
}

/** Moves the child nodes of `node`, in order, into a new fragment. */
export function getChildrenFragment(node: Node): DocumentFragment {
  const fragment = document.createDocumentFragment();
  fragment.append(...node.childNodes);
  return fragment;
}

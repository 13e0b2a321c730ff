import type { Nodes, Parents, Root, Text } from "mdast";

/** A text that is drawn as an element of the client's own. */
export const createWidget = (name: string, value: string, properties: Record<string, string>): Text => ({
  type: "text",
  value,
  data: { hName: name, hProperties: properties, hChildren: [] },
});

const isParent = (node: Nodes): node is Parents => "children" in node;

/** Puts other nodes in the place of each text. Code is no text. */
export function replaceTexts(root: Root, replace: (text: string) => Text[]): void {
  const parents: Parents[] = [root];
  for (let parent = parents.pop(); parent; parent = parents.pop()) {
    const children: Nodes[] = [];
    for (const child of parent.children) {
      if (isParent(child)) parents.push(child);
      if (child.type === "text" && !child.data?.hName)
        for (const part of replace(child.value)) children.push(part);
      else children.push(child);
    }
    // A text can stand only where other texts can.
    Object.assign(parent, { children });
  }
}

import { isRecord } from "../../core/util/isRecord.ts";

/** A piece of a parsed module. */
export interface Node {
  type: string;
  start: number;
  end: number;
  [member: string]: unknown;
}

export function isNode(value: unknown): value is Node {
  return isRecord(value) && typeof value.type === "string" && typeof value.start === "number";
}

export function getNode(parent: Node | undefined, member: string): Node | undefined {
  const value = parent?.[member];
  return isNode(value) ? value : undefined;
}

export function listNodes(parent: Node | undefined, member: string): Node[] {
  const value = parent?.[member];
  return Array.isArray(value) ? value.filter(isNode) : [];
}

/** Calls `visit` for a piece and all that is in it. */
export function walk(node: Node, visit: (node: Node) => void): void {
  visit(node);
  for (const member of Object.values(node)) {
    for (const child of Array.isArray(member) ? member : [member]) if (isNode(child)) walk(child, visit);
  }
}

/** The text of a literal, also of one between backticks without anything to fill in. */
export function readLiteral(node: Node | undefined): string | undefined {
  if (node?.type === "Literal") return typeof node.value === "string" ? node.value : undefined;
  const [quasi, ...others] = node?.type === "TemplateLiteral" ? listNodes(node, "quasis") : [];
  const value = quasi?.value;
  return others.length === 0 && isRecord(value) && typeof value.cooked === "string"
    ? value.cooked
    : undefined;
}

/** The names that an object or a list gives things under; undefined when that shows only at run time. */
export function readKeys(node: Node | undefined): string[] | undefined {
  if (!node) return [];
  if (node.type === "ArrayExpression") {
    const elements = Array.isArray(node.elements) ? node.elements : [];
    const isPlain = elements.every((element) => isNode(element) && element.type !== "SpreadElement");
    return isPlain ? elements.map((_, index) => String(index)) : undefined;
  }
  if (node.type !== "ObjectExpression") return undefined;
  const keys = listNodes(node, "properties").map((property) => {
    const key = property.type === "Property" && !property.computed ? getNode(property, "key") : undefined;
    return key?.name ?? key?.value;
  });
  return keys.every((key) => key !== undefined) ? keys.map(String) : undefined;
}

import { isObject } from "../../core/utils.ts";
import { readText } from "../readers.ts";
import { assertSafeInlineStyleValue, hidesTyping } from "./cssValues.ts";

/** Lengths are in UTF-16 code units. */
export const TREE_LIMITS = {
  maxDepth: 64,
  maxNodes: 5000,
  maxTextLength: 16 * 1024,
  maxTotalText: 256 * 1024,
  maxAttrs: 32,
  maxChildren: 1000,
  maxStyles: 64,
  maxStyleValueLength: 128,
};
const MAX_ISSUE_REASONS = 20;

export interface TextNode {
  type: "text";
  value: string;
}
export interface ElementNode {
  type: "element";
  /** As the plugin wrote it. */
  tag: string;
  attrs: ReadonlyMap<string, unknown>;
  styles: ReadonlyMap<string, string>;
  events: ReadonlyMap<string, unknown>;
  children: readonly TreeNode[];
}
/** What is left of a plugin's tree once it has been checked. */
export type TreeNode = TextNode | ElementNode;

const NOTHING: ReadonlyMap<string, never> = new Map<string, never>();
export const EMPTY_SPAN: ElementNode = {
  type: "element",
  tag: "span",
  attrs: NOTHING,
  styles: NOTHING,
  events: NOTHING,
  children: [],
};

const isPresent = (value: unknown) => value !== undefined && value !== null;

/** Counts what the limits count and gathers what was left out, for one line in the console. */
export class NormalizerState {
  nodeCount = 0;
  totalText = 0;
  issueCount = 0;
  readonly issueReasons = new Map<string, number>();

  addIssue(reason: string): void {
    this.issueCount++;
    const count = this.issueReasons.get(reason);
    if (count !== undefined || this.issueReasons.size < MAX_ISSUE_REASONS) {
      this.issueReasons.set(reason, (count ?? 0) + 1);
    }
  }

  /** Null when the whole tree was fine. */
  summarize(): string | null {
    if (this.issueCount === 0) return null;
    const reasons = [...this.issueReasons].map(([reason, count]) =>
      count > 1 ? `${reason} ×${count}` : reason,
    );
    return `${this.issueCount} issue(s) during render: ${reasons.join(", ")}`;
  }
}

export function createTextNode(value: string, state: NormalizerState): TextNode | null {
  if (value.length > TREE_LIMITS.maxTextLength) {
    state.addIssue("text node exceeds max length");
    return null;
  }
  if (state.totalText + value.length > TREE_LIMITS.maxTotalText) {
    state.addIssue("total text budget exceeded");
    return null;
  }
  state.nodeCount++;
  state.totalText += value.length;
  return { type: "text", value };
}

export function normalizeAttrs(attrs: unknown, state: NormalizerState): Map<string, unknown> {
  const entries = isObject(attrs) ? Object.entries(attrs) : [];
  if (entries.length > TREE_LIMITS.maxAttrs) {
    state.addIssue("element exceeds max attributes; extras ignored");
  }
  return new Map(entries.slice(0, TREE_LIMITS.maxAttrs));
}

function findStyleIssue(name: string, value: unknown): string | null {
  if (!name) return "style property name is not a non-empty string";
  if (hidesTyping(name)) return "disallowed style property";
  if (typeof value !== "string" && typeof value !== "number") return "style value is not a string or number";
  const text = String(value);
  if (text.length > TREE_LIMITS.maxStyleValueLength) return "style value exceeds max length";
  try {
    assertSafeInlineStyleValue(name, text);
    return null;
  } catch {
    return "disallowed resource function in style value";
  }
}

export function normalizeStyles(styles: unknown, state: NormalizerState): Map<string, string> {
  const entries = isObject(styles) ? Object.entries(styles) : [];
  if (entries.length > TREE_LIMITS.maxStyles) {
    state.addIssue("element exceeds max style declarations; extras ignored");
  }
  const accepted = new Map<string, string>();
  for (const [name, value] of entries.slice(0, TREE_LIMITS.maxStyles)) {
    const issue = findStyleIssue(name, value);
    if (issue) state.addIssue(issue);
    else accepted.set(name, String(value));
  }
  return accepted;
}

function normalizeChildren(node: Record<string, unknown>, state: NormalizerState, depth: number): TreeNode[] {
  const accepted: TreeNode[] = [];
  // Elements of the older form, which have no type, can carry their text themselves.
  if (!isPresent(node.type) && isPresent(node.text) && node.text !== "") {
    const text = createTextNode(readText(node.text), state);
    if (text) accepted.push(text);
  }
  const children = Array.isArray(node.children) ? node.children : [];
  if (children.length > TREE_LIMITS.maxChildren) {
    state.addIssue("element exceeds max children; extras ignored");
  }
  for (const child of children.slice(0, TREE_LIMITS.maxChildren)) {
    const normalized = normalizeNode(child, state, depth + 1);
    if (normalized) accepted.push(normalized);
  }
  return accepted;
}

/** Null for a node that can't be drawn or is too much. No tree makes this fail. */
export function normalizeNode(raw: unknown, state: NormalizerState, depth = 0): TreeNode | null {
  const drop = (reason: string) => {
    state.addIssue(reason);
    return null;
  };
  if (!isObject(raw)) return drop("not an object");
  if (depth > TREE_LIMITS.maxDepth) return drop("tree exceeds max depth");
  if (state.nodeCount >= TREE_LIMITS.maxNodes) return drop("tree exceeds max node count");
  if (raw.type === "text") {
    return typeof raw.value === "string"
      ? createTextNode(raw.value, state)
      : drop("text node value is not a string");
  }
  if (isPresent(raw.type) && raw.type !== "element") return drop(`unknown node type "${readText(raw.type)}"`);
  state.nodeCount++;
  const children = normalizeChildren(raw, state, depth);
  return {
    type: "element",
    tag: typeof raw.tag === "string" ? raw.tag : "div",
    attrs: normalizeAttrs(raw.attrs, state),
    styles: normalizeStyles(raw.styles, state),
    events: isObject(raw.events)
      ? new Map(Object.entries(raw.events).slice(0, TREE_LIMITS.maxAttrs))
      : NOTHING,
    children,
  };
}

/** Whether a tree would show nothing. Only text and children count. */
export function isEmptyNode(node: unknown): boolean {
  if (!isObject(node)) return true;
  if (node.type === "text") return !node.value;
  const hasText = isPresent(node.text) && node.text !== "";
  return !hasText && !(Array.isArray(node.children) && node.children.length > 0);
}

import { parseSync } from "vite";
import { getMessageId, listArguments, type MessagePart, parseMessage } from "../messageFormat.ts";
import { getNode, isNode, listNodes, type Node, readKeys, readLiteral, walk } from "./syntax.ts";

/** An English text where it stands in a module. */
export interface FoundText {
  id: string;
  text: string;
  parts: MessagePart[];
  /** Whether the id was chosen by hand. */
  isNamed: boolean;
  /** What the id takes the place of. */
  start: number;
  end: number;
  line: number;
}

export interface FoundTexts {
  texts: FoundText[];
  problems: string[];
}

/** Finds the texts that a module shows through `t`, `msg` and `RichText`, and checks what it gives to each. */
export function findTexts(source: string, path: string): FoundTexts {
  const texts: FoundText[] = [];
  const problems: string[] = [];
  if (!source.includes("/i18n/")) return { texts, problems };

  const getLine = ({ start }: Node) => source.slice(0, start).split("\n").length;

  function complain(node: Node, problem: string): void {
    problems.push(`${path}:${getLine(node)}: ${problem}`);
  }

  function add(text: string, node: Node, id?: string): FoundText | undefined {
    if (/&#?\w+;/.test(text)) complain(node, `"${text}" must hold every character as itself`);
    try {
      const parts = parseMessage(text);
      const { start, end } = node;
      const isNamed = id !== undefined;
      const found = { id: id ?? getMessageId(parts), text, parts, isNamed, start, end, line: getLine(node) };
      texts.push(found);
      return found;
    } catch (error) {
      complain(node, `"${text}" is no message: ${error instanceof Error ? error.message : error}`);
      return undefined;
    }
  }

  /** Reads a text, or those from which a condition chooses. What was marked with `msg` is found where it stands. */
  function readTexts(node: Node | undefined): FoundText[] {
    const text = readLiteral(node);
    if (!node) return [];
    if (text !== undefined) return [add(text, node) ?? []].flat();
    if (node.type === "ConditionalExpression") {
      return [...readTexts(getNode(node, "consequent")), ...readTexts(getNode(node, "alternate"))];
    }
    if (node.type === "BinaryExpression" || node.type === "TemplateLiteral") {
      complain(node, "a text must stand in the code as a whole, with {names} for what differs");
    }
    return [];
  }

  function check(shown: FoundText[], kind: "values" | "tags", given: Node | undefined): void {
    const keys = readKeys(given);
    const [first] = shown;
    if (!first || !keys) return;
    const wanted = new Set(shown.flatMap(({ parts }) => [...listArguments(parts)[kind]]));
    const missing = [...wanted].filter((key) => !keys.includes(key));
    const unknown = keys.filter((key) => !wanted.has(key));
    const place = `${path}:${first.line}: "${first.text}"`;
    if (missing.length > 0) problems.push(`${place} is not given ${missing.join(", ")}`);
    if (unknown.length > 0) problems.push(`${place} does not use ${unknown.join(", ")}`);
  }

  const { program } = parseSync(path, source);
  if (!isNode(program)) return { texts, problems };
  const names = readImports(program);
  walk(program, (node) => {
    if (node.type === "CallExpression") {
      const name = names.get(String(getNode(node, "callee")?.name));
      const [first, second] = listNodes(node, "arguments");
      if (name === "t") check(readTexts(first), "values", second);
      const [text, id] = [readLiteral(first), readLiteral(second)];
      if (name === "msg" && text === undefined)
        complain(node, "only a text in the code itself can be marked");
      else if (name === "msg" && text !== undefined) add(text, node, id);
    }
    if (node.type === "JSXOpeningElement" && names.get(String(getNode(node, "name")?.name)) === "RichText") {
      const attributes = new Map(
        listNodes(node, "attributes").map((one) => {
          const value = getNode(one, "value");
          return [getNode(one, "name")?.name, getNode(value, "expression") ?? value];
        }),
      );
      const shown = readTexts(attributes.get("text"));
      check(shown, "values", attributes.get("values"));
      check(shown, "tags", attributes.get("components"));
    }
  });
  return { texts, problems };
}

/** What a module calls the functions of the interface's texts, by its own names for them. */
function readImports(program: Node): Map<string, string> {
  const imports = listNodes(program, "body").filter(
    (node) =>
      node.type === "ImportDeclaration" &&
      /\/i18n\/(t|RichText)\.tsx?$/.test(readLiteral(getNode(node, "source")) ?? ""),
  );
  return new Map(
    imports
      .flatMap((node) => listNodes(node, "specifiers"))
      .map((one) => [String(getNode(one, "local")?.name), String(getNode(one, "imported")?.name)]),
  );
}

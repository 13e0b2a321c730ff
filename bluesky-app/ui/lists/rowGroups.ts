import { html, type TemplateResult } from "lit-html";
import { Directive, directive } from "lit-html/directive.js";
import { repeat } from "lit-html/directives/repeat.js";
import { GROUP_SIZE } from "../drawing/drawWhenNear.ts";

interface Row {
  key: string;
  content: TemplateResult;
}

/** True of one row in so many, and always of the same ones. */
const endsGroup = (key: string) =>
  [...key.slice(-8)].reduce((sum, letter) => sum + letter.charCodeAt(0), 0) % GROUP_SIZE === 0;

/** The key of a group is that of the row before it. */
function groupRows(rows: readonly Row[]): { key: string; rows: Row[] }[] {
  let group: { key: string; rows: Row[] } = { key: "", rows: [] };
  const groups = [group];
  for (const row of rows) {
    group.rows.push(row);
    if (!endsGroup(row.key)) continue;
    group = { key: row.key, rows: [] };
    groups.push(group);
  }
  return groups;
}

class DrawInGroups extends Directive {
  #firstRow: string | undefined;
  /** Of the first group, and of those that were it once: where new rows end one above them they keep their elements. */
  readonly #names = new Map<string, symbol>([["", Symbol()]]);

  override render(rows: readonly Row[]): unknown {
    const groups = groupRows(rows);
    const formerFirst = groups.find((group) => group.rows.some(({ key }) => key === this.#firstRow));
    const name = this.#names.get("");
    if (formerFirst?.key && name) this.#names.set(formerFirst.key, name).set("", Symbol());
    this.#firstRow = rows[0]?.key;
    return repeat(
      groups,
      ({ key }) => this.#names.get(key) ?? key,
      (group) => html`<div>
        ${repeat(
          group.rows,
          ({ key }) => key,
          ({ content }) => content,
        )}
      </div>`,
    );
  }
}

/**
 * The rows of a long list in the groups that `drawWhenNear` wants. They end where a row says so, not by count: one that
 * comes or goes then changes its own group alone. All others keep their elements, with what plays or stands open in
 * them, and the reader keeps the place.
 */
export const drawInGroups = directive(DrawInGroups);

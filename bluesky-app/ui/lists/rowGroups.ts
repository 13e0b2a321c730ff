import { GROUP_SIZE } from "../drawing/drawWhenNear.ts";

/** True of one row in so many, and always of the same ones. */
const endsGroup = (key: string) =>
  [...key.slice(-8)].reduce((sum, letter) => sum + letter.charCodeAt(0), 0) % GROUP_SIZE === 0;

/**
 * The rows of a long list in the groups that `drawWhenNear` wants. They end where a row says so, not by count: one that
 * comes or goes then changes its own group alone. All others keep their elements, with what plays or stands open in
 * them, and the reader keeps the place.
 */
export function groupRows<Row extends { key: string }>(rows: readonly Row[]): { key: string; rows: Row[] }[] {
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

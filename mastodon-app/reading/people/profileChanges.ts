import type { mastodon } from "masto";

type Field = Pick<mastodon.v1.AccountField, "name" | "value">;

/** What a user can say of themselves, as the server has it. */
export interface Profile {
  displayName: string;
  note: string;
  avatar: string | null;
  header: string | null;
  fields: readonly Field[];
  /** Only where the server keeps descriptions of the pictures */
  descriptions?: { avatar: string; header: string };
}

const FIELD_NAME = /^fields_attributes\[(\d+)\]\[(name|value)\]$/;

/** The rows that hold something, in the order in which they stand. */
export function readFields(data: Iterable<[name: string, text: unknown]>): Field[] {
  const rows: { name: string; value: string }[] = [];
  for (const [key, text] of data) {
    const [, position, part] = key.match(FIELD_NAME) ?? [];
    if (position === undefined || typeof text !== "string") continue;
    const row = rows[Number(position)] ?? { name: "", value: "" };
    rows[Number(position)] = { ...row, [part === "name" ? "name" : "value"]: text.trim() };
  }
  return rows.filter((row) => row?.name && row.value);
}

/** Forms of web pages send two signs for the end of a line, and servers keep them; a text field has one. */
const isSameText = (a: string, b = ""): boolean => a === b.replace(/\r\n?/g, "\n");

const isSameList = (a: readonly Field[], b: readonly Field[]): boolean =>
  a.length === b.length &&
  a.every(({ name, value }, index) => name === b[index]?.name.trim() && value === b[index]?.value.trim());

const readFile = (data: FormData, name: string): File | undefined => {
  const file = data.get(name);
  return file instanceof File && file.size > 0 ? file : undefined;
};

/**
 * What the user has changed, and nothing else: another device may have changed the rest meanwhile. A server keeps the
 * rows when it gets none, so an empty one stands for no rows at all.
 */
export function getProfileChanges(profile: Profile, data: FormData): mastodon.rest.v1.UpdateProfileParams {
  const changeText = (name: string, before: string) => {
    const text = String(data.get(name) ?? "");
    return data.has(name) && !isSameText(text, before) ? text : undefined;
  };
  const fields = readFields(data);
  const { descriptions } = profile;
  const changes = {
    displayName: changeText("display_name", profile.displayName),
    note: changeText("note", profile.note),
    avatar: readFile(data, "avatar"),
    header: readFile(data, "header"),
    avatarDescription: descriptions && changeText("avatar_description", descriptions.avatar),
    headerDescription: descriptions && changeText("header_description", descriptions.header),
    fieldsAttributes: isSameList(fields, profile.fields)
      ? undefined
      : fields.length > 0
        ? fields
        : [{ name: "", value: "" }],
  };
  return Object.fromEntries(Object.entries(changes).filter(([, value]) => value !== undefined));
}

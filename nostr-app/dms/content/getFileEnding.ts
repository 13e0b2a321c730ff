/** Of types that don't name the ending of their files. Programs go by that. */
const ENDINGS: Readonly<Record<string, string>> = {
  "application/gzip": "gz",
  "application/msword": "doc",
  "application/octet-stream": "",
  "application/vnd.android.package-archive": "apk",
  "application/vnd.ms-excel": "xls",
  "application/vnd.ms-powerpoint": "ppt",
  "application/vnd.oasis.opendocument.presentation": "odp",
  "application/vnd.oasis.opendocument.spreadsheet": "ods",
  "application/vnd.oasis.opendocument.text": "odt",
  "application/vnd.openxmlformats-officedocument.presentationml.presentation": "pptx",
  "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet": "xlsx",
  "application/vnd.openxmlformats-officedocument.wordprocessingml.document": "docx",
  "application/vnd.rar": "rar",
  "application/x-7z-compressed": "7z",
  "application/x-compressed": "zip",
  "application/x-zip-compressed": "zip",
  "text/calendar": "ics",
  "text/markdown": "md",
  "text/plain": "txt",
  "text/vcard": "vcf",
  "text/x-vcard": "vcf",
};

/** The ending of a file's name, without the dot; empty when the type tells none. */
export function getFileEnding(type: string): string {
  const name = type.split(";", 1)[0]?.trim().toLowerCase() ?? "";
  return ENDINGS[name] ?? name.split("/")[1]?.split("+")[0] ?? "";
}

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
  "audio/mpeg": "mp3",
  "audio/x-m4a": "m4a",
  "audio/x-ms-wma": "wma",
  "text/calendar": "ics",
  "text/markdown": "md",
  "text/plain": "txt",
  "text/vcard": "vcf",
  "text/x-vcard": "vcf",
  "video/quicktime": "mov",
  "video/x-matroska": "mkv",
  "video/x-ms-wmv": "wmv",
  "video/x-msvideo": "avi",
};

/** The ending of a file's name, without the dot; empty when the type tells none. */
export function getFileEnding(type: string): string {
  const name = type.split(";", 1)[0]?.trim().toLowerCase() ?? "";
  return ENDINGS[name] ?? name.split("/")[1]?.split("+")[0] ?? "";
}

/** Browsers know few types. For the others the ending, which is all that tells the other one what it is, becomes one. */
export function getFileType({ name, type }: File): string {
  const ending = /\.([a-z0-9]{1,10})$/i.exec(name)?.[1];
  return ending && /^(application\/octet-stream)?$/.test(type) ? `application/${ending.toLowerCase()}` : type;
}

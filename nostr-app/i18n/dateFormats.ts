/*
 * Writes dates in the order and with the signs that a language uses, by picking a pattern for
 * dayjs from a table.
 */
import dayjs from "dayjs";

interface DateFormat {
  date: string;
  /** Without the year. */
  date_short: string;
}

const ENGLISH_FORMAT = { date: "MMM D, YYYY", date_short: "MMM D" };

/**
 * Codes are compared whole. A language that stands in no row, such as "en" or "nl", gets the
 * English format.
 */
const FORMATS: [languages: string[], format: DateFormat][] = [
  [["zh", "zh-TW", "ja"], { date: "YYYY年MM月DD日", date_short: "MM月DD日" }],
  [["pl", "de", "ru", "tr"], { date: "DD.MM.YYYY", date_short: "DD.MM" }],
  [["fa", "hu"], { date: "YYYY/MM/DD", date_short: "MM/DD" }],
  [["it", "es", "fr", "pt-BR", "pt-PT", "ar", "hi", "th"], { date: "DD/MM/YYYY", date_short: "DD/MM" }],
  [["ko"], { date: "YYYY년 MM월 DD일", date_short: "MM월 DD일" }],
];

/** Writes a date or a time in milliseconds as the language does. */
export function formatDate(kind: keyof DateFormat, value: unknown, language: string): string {
  // Anything that can't be a date, such as a missing value, becomes an empty text.
  if (typeof value !== "number" && typeof value !== "string" && !(value instanceof Date)) return "";
  const [, format = ENGLISH_FORMAT] = FORMATS.find(([languages]) => languages.includes(language)) ?? [];
  return dayjs(value).format(format[kind]);
}

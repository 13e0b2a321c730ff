import type { ComponentChildren } from "preact";
import { clientApi } from "../../../core/api/clients.ts";
import { getInterfaceLanguage } from "../../../core/i18n/catalogRuntime.ts";
import { formatMonth } from "../../../core/kit/dates/formatMonth.ts";
import { Link } from "../../../core/kit/links/Link.tsx";
import { NameText } from "../../../core/kit/people/NameText.tsx";
import { isRecord } from "../../../core/util/isRecord.ts";
import { StatusView } from "../../post/StatusView.tsx";
import type { ReportAnswer } from "./AnnualReport.tsx";

const ACCOUNT_LISTS = /^(mostRebloggedAccounts|commonlyInteractedWithAccounts)$/i;

interface ReportValueProps {
  name: string;
  value: unknown;
  answer: ReportAnswer;
}

/** Whatever a server sends, as something that can be drawn. */
function drawCell(name: string, key: string, value: unknown, { accounts }: ReportAnswer): ComponentChildren {
  if (value && ACCOUNT_LISTS.test(name) && /accountId/i.test(key)) {
    const account = accounts.find(({ id }) => id === String(value));
    return account ? <NameText account={account} showAvatar /> : "👻";
  }
  const month = key === "month" ? Number(value) : 0;
  if (month >= 1 && month <= 12) return formatMonth(month - 1, "long");
  if (typeof value === "number") return value.toLocaleString(getInterfaceLanguage());
  return typeof value === "object" && value !== null ? JSON.stringify(value) : String(value ?? "");
}

function RecordTable({
  name,
  records,
  answer,
}: {
  name: string;
  records: readonly unknown[];
  answer: ReportAnswer;
}) {
  const rows = records.map((record) => (isRecord(record) ? record : { value: record }));
  // Records don't all have the same members; none must fall out of the table.
  const keys = [...new Set(rows.flatMap((row) => Object.keys(row)))];
  const isNumeric = (key: string, value: unknown) => typeof value === "number" && key !== "month";
  const sum = (key: string) => rows.reduce((total, row) => total + (Number(row[key]) || 0), 0);
  return (
    <table>
      <thead>
        <tr>
          {keys.map((key) => (
            <th key={key} class={isNumeric(key, rows[0]?.[key]) ? "number" : undefined}>
              {key}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {rows.map((row, index) => (
          <tr key={index}>
            {keys.map((key) => {
              const value = row[key];
              const share = typeof value === "number" ? `${(value / (sum(key) || 1)) * 100}%` : 0;
              return (
                <td
                  key={key}
                  class={isNumeric(key, value) ? "number" : undefined}
                  style={{ "--percentage": share }}
                >
                  {drawCell(name, key, value, answer)}
                </td>
              );
            })}
          </tr>
        ))}
      </tbody>
    </table>
  );
}

export function ReportValue({ name, value, answer }: ReportValueProps) {
  if (Array.isArray(value)) return <RecordTable name={name} records={value} answer={answer} />;
  if (typeof value === "string") return <>{value}</>;
  if (!isRecord(value)) return <>{JSON.stringify(value, null, 2)}</>;
  const { instance } = clientApi();
  if (/^topStatuses$/i.test(name)) {
    return (
      <dl>
        {Object.entries(value).map(([label, id]) => {
          const status = answer.statuses.find((one) => one.id === String(id));
          return (
            <div key={label}>
              <dt>{label}</dt>
              <dd>
                {Boolean(id) && (
                  <Link to={`/${instance}/s/${id}`} class="status-link">
                    {status ? <StatusView status={status} size="s" readOnly showCommentCount /> : String(id)}
                  </Link>
                )}
              </dd>
            </div>
          );
        })}
      </dl>
    );
  }
  return (
    <table>
      <tbody>
        {Object.entries(value).map(([label, one]) => (
          <tr key={label}>
            <th>{label}</th>
            <td class={typeof one === "number" ? "number" : undefined}>
              {drawCell(name, label, one, answer)}
            </td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}

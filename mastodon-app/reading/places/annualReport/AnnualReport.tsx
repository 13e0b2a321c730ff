import type { mastodon } from "masto";
import { useEffect, useState } from "preact/hooks";
import { clientApi } from "../../../core/api/clients.ts";
import { getReason } from "../../../core/api/getReason.ts";
import { t } from "../../../core/i18n/t.ts";
import { Loader } from "../../../core/kit/Loader.tsx";
import { Link } from "../../../core/kit/links/Link.tsx";
import { useParams } from "../../../core/kit/links/router.tsx";
import { useTitle } from "../../../core/kit/useTitle.ts";
import { isRecord } from "../../../core/util/isRecord.ts";
import { ReportValue } from "./ReportValue.tsx";
import "../../timeline/Timeline.css";
import "./AnnualReport.css";
import { TryAgain } from "../../../core/kit/TryAgain.tsx";

export interface ReportAnswer {
  annualReports: readonly { year: number | string; data: unknown }[];
  accounts: readonly mastodon.v1.Account[];
  statuses: readonly mastodon.v1.Status[];
}

/** The kit's types don't know this summary. */
interface Reporter {
  annualReports: { $select(year: string): { fetch(): PromiseLike<ReportAnswer> } };
}

/** What a server tells its user about a year, in whatever shape it comes. */
export function AnnualReport() {
  const { year = "" } = useParams();
  return <ReportOfYear key={year} year={year} />;
}

function ReportOfYear({ year }: { year: string }) {
  const [answer, setAnswer] = useState<ReportAnswer>();
  const [error, setError] = useState<string>();
  useTitle(`${year} #Wrapstodon`.trim(), "/annual_report/:year");

  async function load() {
    setError(undefined);
    try {
      const { annualReports } = clientApi().masto.v1 as unknown as Reporter;
      const answer = await annualReports.$select(encodeURIComponent(year)).fetch();
      setAnswer({
        annualReports: answer.annualReports ?? [],
        accounts: answer.accounts ?? [],
        statuses: answer.statuses ?? [],
      });
    } catch (failure) {
      setError(getReason(failure) ?? t("Your server gave no answer. Try again in a moment."));
    }
  }
  useEffect(() => void load(), []);

  const isLoading = !answer && !error;
  const data = answer?.annualReports.find((report) => Number(report.year) === Number(year))?.data;
  return (
    <div id="annual-report-page" class="deck-container" tabIndex={-1}>
      <div class="deck">
        <div class={`report${isLoading ? " loading-mask" : ""}`}>
          <h1 dir="ltr">{year} #Wrapstodon</h1>
          {isLoading && <Loader isAnswer />}
          {error !== undefined && (
            <div class="ui-state" role="alert">
              <p>{t("Error: {e}", { e: error })}</p>
              <TryAgain onRetry={() => void load()} />
            </div>
          )}
          {answer && isRecord(data) && (
            <dl>
              {Object.entries(data).map(([name, value]) => (
                <div key={name}>
                  <dt>{name}</dt>
                  <dd class={`report-${name}`}>
                    <ReportValue name={name} value={value} answer={answer} />
                  </dd>
                </div>
              ))}
            </dl>
          )}
        </div>
        <hr />
        <p class="ui-state">
          <Link to="/">{t("Go home")}</Link>
        </p>
      </div>
    </div>
  );
}

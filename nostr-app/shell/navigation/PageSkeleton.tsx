import { SecondaryPageTitlebar } from "../../ui/navigation/SecondaryPageLayout.tsx";
import { StickyTitlebar } from "../../ui/navigation/Titlebar.tsx";
import { Skeleton } from "../../ui/Skeleton.tsx";
import "./PageSkeleton.css";

/** Stands in a page's place until it is drawn. One can go back from there already. */
export function PageSkeleton({ isSecondary }: { isSecondary: boolean }) {
  return (
    <>
      {isSecondary ? <SecondaryPageTitlebar /> : <StickyTitlebar>{null}</StickyTitlebar>}
      <div className="page-skeleton" aria-busy>
        {[1, 2, 3, 4].map((note) => (
          <div key={note}>
            <Skeleton />
            <Skeleton />
            <Skeleton />
            <Skeleton />
            <Skeleton />
          </div>
        ))}
      </div>
    </>
  );
}

import { Skeleton } from "../../ui/Skeleton.tsx";
import "./PageSkeleton.css";

/** Stands in a page's place while its code comes. */
export function PageSkeleton() {
  return (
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
  );
}

import { LoaderCircle } from "lucide-react";
import "./Spinner.css";

/** Stands in place of an icon while something is under way. */
export const Spinner = () => <LoaderCircle className="spinner" aria-hidden />;

/*
 * Loads the expression picker by a dynamic import and shows a spinner in a box of the same class
 * meanwhile; the props come by a type import, which is erased and doesn't pull the code in.
 */
import { AfterPress } from "../../ui/AfterPress.tsx";
import { lazyPage } from "../../ui/navigation/lazyPage.tsx";
import { Spinner } from "../../ui/Spinner.tsx";
import type { ExpressionPickerProps } from "./ExpressionPicker.tsx";
import "./ExpressionPicker.css";

export const loadExpressionPicker = async () => (await import("./ExpressionPicker.tsx")).ExpressionPicker;

const ExpressionPicker = lazyPage<ExpressionPickerProps>(loadExpressionPicker);

/** For places from which the first notes must not wait for its code. */
export const LazyExpressionPicker = (props: ExpressionPickerProps) => (
  <AfterPress
    placeholder={
      <div className="expression-picker" aria-busy>
        <Spinner />
      </div>
    }
  >
    <ExpressionPicker {...props} />
  </AfterPress>
);

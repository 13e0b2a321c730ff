import { useState } from "react";
import { DEFAULT_KEY_CUSTODY_CENTRAL_URL } from "../../services/constants/urls.ts";
import { DEFAULT_OPERATOR_ORIGINS, getDefaultThreshold } from "../../services/custody/operators.ts";

/** Which servers keep a key. */
export function useCustodyOptions() {
  const [central, onCentralChange] = useState(DEFAULT_KEY_CUSTODY_CENTRAL_URL);
  const [operators, onOperatorsChange] = useState<readonly string[]>(DEFAULT_OPERATOR_ORIGINS);
  const [threshold, onThresholdChange] = useState(() => getDefaultThreshold(DEFAULT_OPERATOR_ORIGINS.length));
  return {
    centralOptions: { central, onCentralChange },
    operatorOptions: { operators, onOperatorsChange, threshold, onThresholdChange },
  };
}

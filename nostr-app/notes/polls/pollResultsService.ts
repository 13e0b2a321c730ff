import { clientService } from "../../services/singletons.ts";
import { createPollResultsService } from "./createPollResultsService.ts";

export const pollResultsService = createPollResultsService(clientService);

import { clientService } from "../../../services/singletons.ts";
import { createRelayMembershipService } from "./createRelayMembershipService.ts";

export const relayMembershipService = createRelayMembershipService(clientService);

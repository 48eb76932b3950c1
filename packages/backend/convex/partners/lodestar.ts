import { choosePartner } from "./choosePartner";
import type { AgencyLogin } from "./credit";
import { askWithLogin, playLogin } from "./logins";

/** Quotes title fees, recording fees and transfer taxes. */
interface FeeService {
  /** Fails with a sentence for the member when the login is refused. */
  testLogin(login: AgencyLogin): Promise<void>;
}

export const feeService = () =>
  choosePartner({
    settings: "LODESTAR",
    client: (access): FeeService => ({
      async testLogin(login) {
        await askWithLogin(access, "/logins", { login });
      },
    }),
    standIn: { testLogin: async (login) => playLogin(login) },
    missing: "No connection to LodeStar is set up.",
  });

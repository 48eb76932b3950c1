import { choosePartner, type PartnerAccess } from "./choosePartner";
import { askWithLogin, playLogin } from "./logins";

export interface EncompassLogin {
  clientId: string;
  clientSecret: string;
  instanceId: string;
  username: string;
  password: string;
}

export interface Encompass {
  /** Fails with a sentence for the member when the login is refused. */
  testLogin(login: EncompassLogin): Promise<void>;
}

/** Asks for a token as the program would, and lets it lapse. */
const client = (access: PartnerAccess): Encompass => ({
  async testLogin(login) {
    await askWithLogin(access, "", login);
  },
});

const standIn: Encompass = { testLogin: async (login) => playLogin(login) };

export const encompass = () =>
  choosePartner({ settings: "ENCOMPASS", client, standIn, missing: "No connection to Encompass is set up." });

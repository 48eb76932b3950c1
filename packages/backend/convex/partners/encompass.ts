import { type ExportedLoan, postLoan } from "./arive";
import { choosePartner, type PartnerAccess } from "./choosePartner";
import { playedLoanFile, takeLoanFile } from "./loanFile";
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
  /** Gives the loan's number there. */
  sendLoan(login: EncompassLogin, loan: ExportedLoan): Promise<string>;
  /** The application that it keeps under a number, as MISMO 3.4; null where there is none. */
  loanFile(login: EncompassLogin, number: string): Promise<string | null>;
}

const client = (access: PartnerAccess): Encompass => ({
  /** Asks for a token as the program would, and lets it lapse. */
  async testLogin(login) {
    await askWithLogin(access, "", login);
  },
  sendLoan: (login, loan) =>
    postLoan({ ...access, address: `${access.address}/loans` }, loan, {
      login,
      reportUrl: `${process.env.CONVEX_SITE_URL}/encompass`,
    }),
  async loanFile(login, number) {
    const found = await askWithLogin(access, "/loan-files", { login, number }, { isLookup: true });
    const answer = found as { loanFile?: unknown } | null;
    return typeof answer?.loanFile === "string" ? answer.loanFile : null;
  },
});

const standIn: Encompass = {
  testLogin: async (login) => playLogin(login),
  async sendLoan(login, loan) {
    playLogin(login);
    return takeLoanFile(loan, "ENC");
  },
  async loanFile(login, number) {
    playLogin(login);
    return playedLoanFile(number);
  },
};

export const encompass = () =>
  choosePartner({ settings: "ENCOMPASS", client, standIn, missing: "No connection to Encompass is set up." });

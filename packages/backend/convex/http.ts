import { httpRouter } from "convex/server";
import { takeReport } from "./accountConnections";
import { answerSignIn, showSignIn } from "./accountSandbox";
import { takeReport as takePortalReport } from "./borrowerPortal";
import { answer } from "./documentFiles";
import { report } from "./exchange";
import { download, preflight, upload } from "./files";
import { receive as receiveLead } from "./leadIngestion";
import { takeFromArive, takeFromEncompass } from "./loanSubmissions";
import { raise } from "./sandbox";
import { answer as answerTwilio } from "./twilio";
import { answer as answerUnsubscribe } from "./unsubscribe";
import { receive } from "./webPushMessages";

const http = httpRouter();

http.route({ pathPrefix: "/files/upload/", method: "PUT", handler: upload });
http.route({ pathPrefix: "/files/upload/", method: "POST", handler: upload });
http.route({ pathPrefix: "/files/", method: "GET", handler: download });
http.route({ pathPrefix: "/files/", method: "OPTIONS", handler: preflight });
http.route({ pathPrefix: "/documents/", method: "POST", handler: answer });
http.route({ path: "/accounts", method: "POST", handler: takeReport });
http.route({ pathPrefix: "/arive/", method: "POST", handler: takeFromArive });
http.route({ path: "/encompass", method: "POST", handler: takeFromEncompass });
http.route({ path: "/portal", method: "POST", handler: takePortalReport });
http.route({ pathPrefix: "/lead-ingestion/", method: "POST", handler: receiveLead });
http.route({ pathPrefix: "/push/", method: "POST", handler: receive });
http.route({ pathPrefix: "/unsubscribe/", method: "GET", handler: answerUnsubscribe });
http.route({ pathPrefix: "/unsubscribe/", method: "POST", handler: answerUnsubscribe });

// Answers nothing until an account with the telephone company is set.
http.route({ pathPrefix: "/twilio/", method: "POST", handler: answerTwilio });

// Plays reports of partners. Only there on a member's own machine.
if (process.env.SANDBOX === "1") {
  http.route({ pathPrefix: "/sandbox/", method: "POST", handler: raise });
  http.route({ path: "/accounts/sign-in", method: "GET", handler: showSignIn });
  http.route({ path: "/accounts/sign-in", method: "POST", handler: answerSignIn });
  http.route({ pathPrefix: "/exchange/", method: "POST", handler: report });
}

export default http;

import { startExchange } from "../server/exchange/exchange";
import { KEY, playBackend, tokenFor } from "../server/exchange/testing";
import { withBuiltPage } from "./lib/built-page";
import { type Figure } from "./lib/figures";
import type {} from "./pages/voice";

const CALLS = 5;
const CLICKS = 5;
const PACKETS = 100;

const SWITCHES = ["--autoplay-policy=no-user-gesture-required", "--allow-loopback-in-peer-connection"];

/** A call between two devices over the exchange of this machine. */
export async function run(): Promise<Figure[]> {
  const backend = await playBackend(({ report, to }) => {
    if (report === "callStarted") return { from: "+16145550101", to };
    if (report === "callArrived") return { voiceCallId: "in", membershipId: "caleb", greetingUrl: null };
    return null;
  });
  const exchange = await startExchange({ port: 0, key: KEY, backendUrl: backend.url });
  const tokens = [await tokenFor("nora"), await tokenFor("caleb")] as [string, string];
  try {
    return await withBuiltPage(
      "voice",
      async (page) => {
        const address = exchange.url.replace("http", "ws");
        const { way, firstSound } = await page.evaluate((given) => window.voicePage.measure(...given), [
          address,
          tokens,
          CALLS,
          CLICKS,
        ] as const);
        const notices = await page.evaluate((packets) => window.voicePage.notices(packets), PACKETS);
        return [
          { name: "from mouth to ear", value: `${way.toFixed(0)} ms`, goal: "150 ms", ok: way <= 150 },
          {
            name: "first sound after answering",
            value: `${firstSound.toFixed(0)} ms`,
            goal: "500 ms",
            ok: firstSound <= 500,
          },
          { name: `notices for ${PACKETS} changes of loudness`, value: String(notices), goal: "0", ok: notices === 0 },
        ];
      },
      SWITCHES,
    );
  } finally {
    await exchange.close();
    backend.close();
  }
}

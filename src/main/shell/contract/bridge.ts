import { bridgeHost } from "../bridge-host";
import type { BridgeHost } from "../port";

const host = bridgeHost();
const desktop: Omit<BridgeHost, "publish" | "platform"> = {
  args: [...host.args],
  on: (channel, listener) => host.on(channel, listener),
  send: (channel, payload) => host.send(channel, payload),
  invoke: (channel, input) => host.invoke(channel, input),
};
host.publish("desktop", desktop);

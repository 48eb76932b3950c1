import { bridgeHost } from "../shell/bridge-host";
import { audioBridge } from "./desktop-audio";

audioBridge(bridgeHost());

import { bridgeHost } from "../shell/bridge-host";
import { pageBridge } from "./desktop";

pageBridge(bridgeHost());

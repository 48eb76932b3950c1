import { type IncomingMessage, request as openPlain, type RequestOptions } from "node:http";
import { request as openSecure } from "node:https";
import type { Socket } from "node:net";
import { connect } from "node:tls";
import type { NetworkRequest } from "../port";
import { toResponse } from "../to-response";

/** Uses the proxy that the environment names, as the windows do. Node by itself ignores it. */
export async function fetchAsSystem(url: URL, options: NetworkRequest, env = process.env): Promise<Response> {
  const proxy = proxyFor(url, env);
  if (!proxy) return fetch(url, { ...options, cache: "no-store", credentials: "omit", redirect: "manual" });
  const answer = url.protocol === "https:" ? throughTunnel(url, options, proxy) : throughProxy(url, options, proxy);
  const message = await answer;
  const { rawHeaders, statusCode = 0, statusMessage = "" } = message;
  const headers = rawHeaders.flatMap((name, index): [string, string][] =>
    index % 2 === 0 ? [[name, rawHeaders[index + 1]!]] : [],
  );
  return toResponse({ status: statusCode, statusText: statusMessage, headers }, message);
}

export function proxyFor(url: URL, env: NodeJS.ProcessEnv): URL | undefined {
  const setting = (name: string) => env[name] || env[name.toUpperCase()];
  const { hostname, port } = url;
  if (/^(localhost|.*\.localhost|127(\.\d+){3}|\[::1\])$/.test(hostname)) return undefined;
  const direct = (setting("no_proxy") ?? "").split(/[\s,]+/).some((entry) => {
    const [, name = "", only] = /^\*?\.?(.*?)(?::(\d+))?$/.exec(entry.toLowerCase()) ?? [];
    if (entry === "*") return true;
    return name !== "" && (hostname === name || hostname.endsWith(`.${name}`)) && (!only || only === port);
  });
  const address = direct ? undefined : (setting(`${url.protocol.slice(0, -1)}_proxy`) ?? setting("all_proxy"));
  if (!address) return undefined;
  const proxy = new URL(address.includes("://") ? address : `http://${address}`);
  return /^https?:$/.test(proxy.protocol) ? proxy : undefined;
}

function throughProxy(url: URL, { method, headers, body, signal }: NetworkRequest, proxy: URL) {
  const request = { ...endOf(proxy), method, path: url.href, signal };
  return exchange(open(proxy)({ ...request, headers: { host: url.host, ...headers, ...credentials(proxy) } }), body);
}

async function throughTunnel(url: URL, { method, headers, body, signal }: NetworkRequest, proxy: URL) {
  const target = `${url.hostname}:${url.port || 443}`;
  const socket = await new Promise<Socket>((resolve, reject) => {
    const request = { ...endOf(proxy), method: "CONNECT", path: target, signal };
    open(proxy)({ ...request, headers: { host: target, ...credentials(proxy) } })
      .once("connect", ({ statusCode }, connected) => {
        if (statusCode === 200) return resolve(connected as Socket);
        connected.destroy();
        reject(new Error(`The proxy refused the connection (${statusCode}).`));
      })
      .once("error", reject)
      .end();
  });
  const createConnection = () => connect({ socket, servername: url.hostname });
  return exchange(openSecure(url, { method, headers: { host: url.host, ...headers }, signal, createConnection }), body);
}

function exchange(request: ReturnType<typeof openPlain>, body: string | undefined): Promise<IncomingMessage> {
  return new Promise((resolve, reject) => {
    request.once("response", resolve).once("error", reject).end(body);
  });
}

const open = ({ protocol }: URL) => (protocol === "https:" ? openSecure : openPlain);

function endOf({ hostname, port, protocol }: URL): RequestOptions {
  return { hostname, port: port || (protocol === "https:" ? 443 : 80) };
}

function credentials({ username, password }: URL): Record<string, string> {
  if (!username) return {};
  const pair = [username, password].map(decodeURIComponent).join(":");
  return { "proxy-authorization": `Basic ${Buffer.from(pair).toString("base64")}` };
}

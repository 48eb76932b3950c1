/** What the start script, or whoever runs a service by itself, must have given in the environment. */
export function setting(name: string): string {
  const value = process.env[name];
  if (value) return value;
  console.error(`${name} is not set. docs/server.md names all that a service needs.`);
  process.exit(1);
}

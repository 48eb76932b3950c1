// The first thing that every command reads: older versions end in a stack trace soon after.
const NEEDED = [20, 19];

const [major, minor] = process.versions.node.split(".").map(Number);
if (major < NEEDED[0] || (major === NEEDED[0] && minor < NEEDED[1])) {
  console.error(`Velto needs Node.js ${NEEDED.join(".")} or later; this is ${process.versions.node}.`);
  process.exit(1);
}

/** Loaded before a script that an older Node.js could not even read: it would only complain of the script's syntax. */
const { engines } = require('../package.json');

const oldest = engines.node.replace('>=', '');
const { node } = process.versions;
if (node.localeCompare(oldest, 'en', { numeric: true }) < 0) {
  console.error(`Mivra needs Node.js ${oldest} or newer, and this is ${node}.`);
  process.exit(1);
}

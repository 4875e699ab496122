// A small application for application-life.test.ts. It tells the test what happens to it and does what the test says.
import { connect } from 'node:net';
import { resolve } from 'node:path';
import { Worker } from 'node:worker_threads';
import { prepareStarter } from '../machine/start-program.ts';
import { readApplicationFacts } from './application-facts.ts';
import { createApplication } from './application-life.ts';

/**
 * The socket of the test and the profile to claim. Further arguments are only reported, once the
 * profile is held.
 */
const [reportTo = '', profileFolder = ''] = process.argv.slice(2);
/**
 * What the test wants refused. A later launch is refused from then on, a quit or a final notice
 * only once, as `delete` takes the entry out.
 */
const refusals = new Set<string>();
const test = connect(reportTo);
/**
 * One line of JSON for each event. The process id tells apart the applications that report to the
 * same test, such as one before and after a relaunch.
 */
const tell = (event: string, value: unknown = null) =>
  test.write(`${JSON.stringify({ process: process.pid, event, value })}\n`);

const application = createApplication(readApplicationFacts(resolve(import.meta.dirname, '../..')));
application.laterLaunch.subscribe((launch) => {
  tell('later launch', { arguments: launch.arguments, workingFolder: launch.workingFolder });
  if (refusals.has('later launch')) launch.refuse();
});
application.quitRequested.subscribe((request) => {
  // Told before it is refused, so the test hears of a refused request too.
  tell('quit requested');
  if (refusals.delete('quit')) request.refuse();
});
application.finalNotice.subscribe((notice) => {
  tell('final notice');
  if (refusals.delete('final notice')) notice.refuse();
});
test.setEncoding('utf8').on('data', (orders: string) => {
  // Several orders can arrive in one piece, one on each line.
  for (const order of orders.trimEnd().split('\n')) {
    const [verb, ...words] = order.split(' ');
    // The name may have several words: "refuse final notice" adds "final notice".
    if (verb === 'refuse') refusals.add(words.join(' '));
    if (verb === 'resources') tell('resources', [application.facts.resourcesFolder, process.env.MELVANE_RESOURCES]);
    if (verb === 'quit') application.quit();
    if (verb === 'exit') application.exit(Number(words[0]));
    // Socket and profile are passed on, so that the new process reports to the same test and
    // claims the same profile. The remaining words come back with "holds".
    if (verb === 'relaunch') application.relaunch({ executable: null, arguments: [reportTo, profileFolder, ...words] });
    if (verb === 'start') {
      // The timer keeps the thread alive, so it still runs when the application is to end.
      new Worker('setInterval(() => {}, 1000)', { eval: true }).once('online', () => tell('thread'));
    }
    if (verb === 'hang') {
      prepareStarter();
      // The program ends when nobody reads it any more.
      const command = `touch '${words[0]}'; while echo; do sleep 1; done`;
      // `execSync` blocks only the worker, and the main thread goes on taking orders. The file
      // named in the order appears once the command runs.
      new Worker(`require('node:child_process').execSync(${JSON.stringify(command)})`, { eval: true });
    }
    if (verb === 'throw') {
      setTimeout(() => {
        // Set before the throw, so "survived" is told only if the process outlives the uncaught
        // error.
        setTimeout(() => tell('survived'));
        throw new Error('A fault in a timer');
      });
    }
  }
});
// Without the test nobody could end this process any more, so it ends itself.
test.on('error', () => application.exit(1));
test.on('close', () => application.exit(1));

if (await application.claimProfile(profileFolder)) {
  // A desktop without windows, which only tells when it is asked to close and agrees to it.
  application.attachDesktop({
    async closeWindows() {
      tell('windows closed');
      return true;
    },
    async close() {
      tell('browser closed');
    },
    showMessage: async () => 0,
  });
  tell('holds', process.argv.slice(4));
} else {
  // Otherwise the end of the connection would count as a lost test and exit with 1.
  test.removeAllListeners('close');
  // Exits only when the last line has been written, or the test might not get it.
  test.end(`${JSON.stringify({ process: process.pid, event: 'handed over', value: null })}\n`, () => process.exit(0));
}

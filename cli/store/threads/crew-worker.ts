import { parentPort } from 'node:worker_threads';
import { takePart, type Assignment, type Order } from './crew.ts';
import { startJobs, type Jobs } from './jobs.ts';

let jobs: Promise<Jobs>;

parentPort!.on('message', async (message: Assignment | Order) => {
  if ('module' in message) jobs = startJobs(message.module, message.setting, true);
  else parentPort!.postMessage(await takePart(await jobs, message));
});

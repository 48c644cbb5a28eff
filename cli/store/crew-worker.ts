import { parentPort, workerData } from 'node:worker_threads';
import { takePart, type Jobs, type Order } from './crew.ts';

const { module, setting } = workerData as { module: string; setting: unknown };
const { start } = (await import(module)) as { start(setting: unknown, isHelper: boolean): Jobs };
const jobs = start(setting, true);

parentPort!.on('message', (order: Order) => parentPort!.postMessage(takePart(jobs, order)));

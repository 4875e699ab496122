/*
 * Runs in the thread and answers each order with readNames.
 */
import { answerOrders } from '../../../machine/ready-thread.ts';
import { readNames } from './read-names.ts';

answerOrders(readNames);

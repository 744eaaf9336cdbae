/**
 * Whoever reads stored messages and then changes or deletes them by what he read takes a turn: nobody else does so
 * meanwhile. Within a turn nothing may wait for another one.
 */
import { oneAfterAnother } from '../../core/promises';

export const inMessageTurn = oneAfterAnother();

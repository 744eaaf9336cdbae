/** The wallet address behind each transaction. */
import type { RecipientAddressRecord } from '../../data/records';
import { prepare } from './open-instance';

export function saveRecipientAddress({ tx_hash, address }: RecipientAddressRecord): void {
  prepare('INSERT INTO recipient_address (tx_hash, address) VALUES (?, ?)').run(tx_hash, address);
}

export function getRecipientAddress(txHash: string): RecipientAddressRecord | [] {
  const sql = 'SELECT address, tx_hash FROM recipient_address WHERE tx_hash = ? LIMIT 1';
  return prepare<RecipientAddressRecord>(sql).get(txHash) ?? [];
}

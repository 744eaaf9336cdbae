/** A stored record in memory. Changes reach the database only when the model commits. */
export abstract class RecordModel<Attributes extends { readonly id: string }> {
  constructor(protected record: Attributes) {}

  get attributes(): Readonly<Attributes> {
    return this.record;
  }

  get id(): string {
    return this.record.id;
  }

  get<Name extends keyof Attributes>(name: Name): Attributes[Name] {
    return this.record[name];
  }

  /**
   * An undefined value removes the attribute. Lists and records inside it are replaced, never changed: the store of the
   * screens shares them.
   */
  set(changes: Partial<Attributes>): void {
    Object.assign(this.record, changes);
  }

  abstract commit(): Promise<unknown>;
}

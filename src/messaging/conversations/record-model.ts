/** A stored record in memory. Changes reach the database only when the model commits. */
export abstract class RecordModel<Attributes extends { readonly id: string }> {
  constructor(readonly attributes: Attributes) {}

  get id(): string {
    return this.attributes.id;
  }

  get<Name extends keyof Attributes>(name: Name): Attributes[Name] {
    return this.attributes[name];
  }

  /** An undefined value removes the attribute. */
  set(changes: Partial<Attributes>): void {
    Object.assign(this.attributes, changes);
  }

  abstract commit(): Promise<unknown>;
}

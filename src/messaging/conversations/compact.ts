/** The fields that say something: neither nothing nor false, 0 or empty. The screens' records leave out the others. */
export function compact<T extends object>(record: T): { [Name in keyof T]?: NonNullable<T[Name]> } {
  const fields = Object.entries(record).filter(
    ([, value]) => value && !(Array.isArray(value) && value.length === 0),
  );
  return Object.fromEntries(fields) as { [Name in keyof T]?: NonNullable<T[Name]> };
}

/*
 * Turns the untyped fields of a control request into checked values. The readers build on each
 * other: optional ones first test for a missing field and then call the strict one, and user ids
 * go through a lookup. Failures are thrown as HTTP errors, with 400 for a wrong form and 404 for
 * an unknown user.
 */
import type { Users } from '../accounts/users';
import { HttpError } from '../web/http';

/**
 * The JSON object of a request. Reading a missing or invalid
 * field throws an error that says what is expected.
 */
export class RequestBody {
  constructor(
    private readonly fields: Record<string, unknown>,
    private readonly users: Users,
  ) {}

  get(name: string): unknown {
    return this.fields[name];
  }

  readNumber(name: string): number {
    const value = this.fields[name];
    // JSON has no infinity, but a number such as 1e999 is parsed as one.
    if (typeof value !== 'number' || !Number.isFinite(value))
      throw new HttpError(400, `"${name}" must be a number`);
    return value;
  }

  readOptionalNumber(name: string): number | undefined {
    // Only a missing field is tolerated. A present value of the wrong type, such as "5", still
    // throws.
    return this.isMissing(name) ? undefined : this.readNumber(name);
  }

  readUserId(name: string): number {
    return this.checkUser(this.readNumber(name));
  }

  readOptionalUserId(name: string): number | undefined {
    return this.isMissing(name) ? undefined : this.readUserId(name);
  }

  readUserIds(name: string): number[] {
    const ids = this.fields[name];
    if (!Array.isArray(ids)) throw new HttpError(400, `"${name}" must be a list of user ids`);
    // Numeric strings are accepted here, unlike in `readUserId`. One unknown id rejects the whole
    // list.
    return ids.map((id) => this.checkUser(Number(id)));
  }

  readText(name: string): string {
    const value = this.fields[name];
    if (typeof value !== 'string') throw new HttpError(400, `"${name}" must be a text`);
    return value;
  }

  readOptionalText(name: string): string | undefined {
    return this.isMissing(name) ? undefined : this.readText(name);
  }

  readChoice<T extends string>(name: string, choices: readonly T[]): T {
    // Returns the element of `choices` rather than the field, which gives the result the type `T`
    // without a cast.
    const choice = choices.find((candidate) => candidate === this.fields[name]);
    if (!choice) throw new HttpError(400, `"${name}" must be one of: ${choices.join(', ')}`);
    return choice;
  }

  isTrue(name: string): boolean {
    // Strict, so 1 and "true" count as false, just like a missing field.
    return this.fields[name] === true;
  }

  private checkUser(id: number): number {
    if (!this.users.get(id)) throw new HttpError(404, `There is no user ${id}`);
    return id;
  }

  private isMissing(name: string): boolean {
    // Values such as 0, false and an empty text are not missing.
    return this.fields[name] === undefined || this.fields[name] === null;
  }
}

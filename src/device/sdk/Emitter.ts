/** Passes the events of an SDK to its listeners. */
export class Emitter<SdkEvent> {
  private readonly listeners = new Set<(event: SdkEvent) => void>();

  listen(listener: (event: SdkEvent) => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  emit(event: SdkEvent): void {
    for (const listener of this.listeners) listener(event);
  }
}

/** Takes an event for oneself: neither the browser nor an element further out acts on it as well. */
export function consume(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}

import { Component, input } from '@angular/core';

@Component({
  selector: 'orvik-error-screen',
  template: `<main>
    <h1>Orvik could not start</h1>
    <p>{{ message() }}</p>
  </main>`,
})
export class ErrorScreenComponent {
  readonly message = input<string>();
}

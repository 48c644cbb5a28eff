import { Component } from '@angular/core';

/** The place of the timeline, beside the files. */
@Component({ selector: 'commitview-managed', template: '' })
export class CommitViewManagedComponent {}

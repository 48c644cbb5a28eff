import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import { ReleaseNotesComponent } from './release-notes.component.ts';

@NgModule({ imports: [RouterModule.forChild([{ path: '', component: ReleaseNotesComponent }])] })
export class ReleaseNotesModule {}

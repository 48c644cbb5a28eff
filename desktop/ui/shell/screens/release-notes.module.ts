import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import { EmptyPageComponent } from './empty-page.component.ts';

@NgModule({ imports: [RouterModule.forChild([{ path: '', component: EmptyPageComponent }])] })
export class ReleaseNotesModule {}

import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import { EmptyPageComponent } from '../screens/empty-page.component.ts';

@NgModule({ imports: [RouterModule.forChild([{ path: '', component: EmptyPageComponent }])] })
export class WizardModule {}

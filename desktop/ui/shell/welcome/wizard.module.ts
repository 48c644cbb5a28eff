import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import { WizardComponent } from './wizard.component.ts';

@NgModule({ imports: [RouterModule.forChild([{ path: '', component: WizardComponent }])] })
export class WizardModule {}

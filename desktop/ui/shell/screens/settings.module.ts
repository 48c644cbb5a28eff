import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import { SettingsComponent } from './settings.component.ts';

@NgModule({ imports: [RouterModule.forChild([{ path: '', component: SettingsComponent }])] })
export class SettingsModule {}

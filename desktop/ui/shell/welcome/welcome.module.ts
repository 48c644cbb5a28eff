import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import { DashboardComponent } from './dashboard.component.ts';

@NgModule({ imports: [RouterModule.forChild([{ path: '', component: DashboardComponent }])] })
export class WelcomeModule {}

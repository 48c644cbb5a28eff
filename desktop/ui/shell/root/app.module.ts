import { NgModule } from '@angular/core';
import { AppRoutingModule } from './app-routing.module.ts';

/** The window's root: what it registers and prepares before any screen exists. */
@NgModule({ imports: [AppRoutingModule] })
export class AppModule {}

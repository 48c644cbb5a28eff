import { CommonModule } from '@angular/common';
import { NgModule } from '@angular/core';
import { MatTooltip } from '@angular/material/tooltip';
import { RouterModule } from '@angular/router';
import { NgIcon } from '@ng-icons/core';
import { AppButtonComponent } from './orvik-button.component.ts';

const shared = [CommonModule, RouterModule, NgIcon, MatTooltip, AppButtonComponent];

/** What nearly every screen needs in its templates. */
@NgModule({ imports: shared, exports: shared })
export class SharedModule {}

import { NgModule } from '@angular/core';
import { RouterModule } from '@angular/router';
import { RocksGameComponent } from './rocks-game.component.ts';

@NgModule({ imports: [RouterModule.forChild([{ path: '', component: RocksGameComponent }])] })
export class RocksGameModule {}

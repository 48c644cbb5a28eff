import { NgModule } from '@angular/core';
import { RouterModule, type LoadChildren, type Routes } from '@angular/router';
import { loadProjectView } from '../../workspace/index.ts';
import { LayoutComponent } from '../frame/layout.component.ts';
import { ErrorScreenComponent } from '../welcome/error-screen.component.ts';
import { WelcomeModule } from '../welcome/welcome.module.ts';

/** A screen inside the frame. Each path has a frame of its own, so changing between them builds it anew. */
const framed = (path: string, loadChildren: LoadChildren): Routes[number] => ({
  path,
  component: LayoutComponent,
  children: [{ path: '', loadChildren }],
});

export const routes: Routes = [
  { ...framed('', () => WelcomeModule), pathMatch: 'full' },
  // Never loaded late: the screen that reports failures depends on nothing that can fail.
  { path: 'error', component: ErrorScreenComponent },
  framed('releasenotes', () => import('../screens/release-notes.module.ts').then((m) => m.ReleaseNotesModule)),
  { path: 'wizard', loadChildren: () => import('../welcome/wizard.module.ts').then((m) => m.WizardModule) },
  framed('workspace', loadProjectView),
  framed('settings', () => import('../screens/settings.module.ts').then((m) => m.SettingsModule)),
  framed('play', () => import('../screens/rocks-game.module.ts').then((m) => m.RocksGameModule)),
  { path: '**', redirectTo: '' },
];

@NgModule({
  imports: [
    RouterModule.forRoot(routes, {
      useHash: true,
      bindToComponentInputs: true,
      scrollPositionRestoration: 'enabled',
      anchorScrolling: 'enabled',
    }),
  ],
  exports: [RouterModule],
})
export class AppRoutingModule {}

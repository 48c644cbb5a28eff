import {
  ErrorHandler,
  NgModule,
  inject,
  provideAppInitializer,
  provideBrowserGlobalErrorListeners,
} from '@angular/core';
import { MAT_RIPPLE_GLOBAL_OPTIONS } from '@angular/material/core';
import {
  AgentControlService,
  COMMAND_CONTRIBUTORS,
  CommandBus,
  FavoritesService,
  STATE_CONTRIBUTORS,
  StateInspector,
} from '../../core/index.ts';
import { OtherWindows } from '../../connection/index.ts';
import { OtherWindowsStores } from '../../versions/index.ts';
import { WorkspacesService } from '../workspaces.service.ts';
import { AppRoutingModule } from './app-routing.module.ts';
import { CrashReportErrorHandler } from './error-handler.ts';
import { AppInitializer } from './initialize-app.ts';
import { provideAreas } from './provide-areas.ts';
import { provideHonestTexts } from './shown-texts.ts';
import { provideTooltips } from './tooltips.ts';

/** The window's root: what it registers and prepares before any screen exists. */
@NgModule({
  imports: [AppRoutingModule],
  providers: [
    provideAreas(),
    provideAppInitializer(async () => {
      await inject(AppInitializer).finished.catch(() => undefined);
      // The first screen takes long to make: what a person did meanwhile is heard before.
      await new Promise((resolve) => setTimeout(resolve));
    }),
    { provide: ErrorHandler, useClass: CrashReportErrorHandler },
    provideBrowserGlobalErrorListeners(),
    {
      provide: MAT_RIPPLE_GLOBAL_OPTIONS,
      useValue: { disabled: true, animation: { enterDuration: 0, exitDuration: 0 } },
    },
    provideTooltips(),
    provideHonestTexts(),
  ],
})
export class AppModule {
  constructor() {
    const commandBus = inject(CommandBus);
    for (const contributor of inject(COMMAND_CONTRIBUTORS, { optional: true }) ?? [])
      contributor.registerCommands(commandBus);
    const inspector = inject(StateInspector);
    for (const contributor of inject(STATE_CONTRIBUTORS, { optional: true }) ?? []) inspector.register(contributor);
    inject(AgentControlService).install();
    inject(OtherWindows).listen();
    inject(OtherWindowsStores).listen();
    inject(WorkspacesService).listen();
    inject(FavoritesService).listen();
  }
}

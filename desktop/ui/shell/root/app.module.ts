import {
  ErrorHandler,
  NgModule,
  inject,
  provideAppInitializer,
  provideBrowserGlobalErrorListeners,
} from '@angular/core';
import { MAT_RIPPLE_GLOBAL_OPTIONS } from '@angular/material/core';
import { MAT_TOOLTIP_DEFAULT_OPTIONS } from '@angular/material/tooltip';
import {
  AgentControlService,
  Analytics,
  COMMAND_CONTRIBUTORS,
  CommandBus,
  CrashReports,
  GateDialog,
  STATE_CONTRIBUTORS,
  StateInspector,
} from '../../core/index.ts';
import { ActionGateDialog } from '../../widgets/index.ts';
import { AnalyticsClient } from '../../telemetry/index.ts';
import { CrashReportClient } from '../../telemetry/index.ts';
import { appRegistration } from './app-registration.ts';
import { AppRoutingModule } from './app-routing.module.ts';
import { CrashReportErrorHandler } from './error-handler.ts';
import { AppInitializer } from './initialize-app.ts';

/** The window's root: what it registers and prepares before any screen exists. */
@NgModule({
  imports: [AppRoutingModule],
  providers: [
    appRegistration,
    provideAppInitializer(() => inject(AppInitializer).finished.catch(() => undefined)),
    { provide: Analytics, useExisting: AnalyticsClient },
    { provide: CrashReports, useExisting: CrashReportClient },
    { provide: GateDialog, useExisting: ActionGateDialog },
    { provide: ErrorHandler, useClass: CrashReportErrorHandler },
    provideBrowserGlobalErrorListeners(),
    {
      provide: MAT_RIPPLE_GLOBAL_OPTIONS,
      useValue: { disabled: true, animation: { enterDuration: 0, exitDuration: 0 } },
    },
    {
      provide: MAT_TOOLTIP_DEFAULT_OPTIONS,
      useValue: {
        position: 'below',
        showDelay: 150,
        hideDelay: 0,
        touchendHideDelay: 0,
        disableTooltipInteractivity: true,
      },
    },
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
  }
}

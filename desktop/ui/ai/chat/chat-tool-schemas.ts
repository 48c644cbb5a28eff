import type { ToolDefinition } from '../../../app/shared/ai-requests.ts';

const path = { type: 'string', description: 'Relative to the root of the workspace.' };

/** What a tool takes, and nothing else. */
const takes = (properties: Record<string, object>, required: string[] = Object.keys(properties)) => ({
  type: 'object',
  properties,
  required,
  additionalProperties: false,
});

/** What the model of the chat can do. */
export const CHAT_TOOLS: ToolDefinition[] = [
  {
    name: 'list_workspaces',
    description:
      'Lists the workspaces that the user can reach (the list of recent workspaces), each with its display name, its ' +
      'local folder (`workdir`), whether it is connected (a live client on a reachable server) and, if so, its stream ' +
      'and server. Use it to find the workspace for a stream or a name before opening it.',
    input_schema: takes({}),
  },
  {
    name: 'open_workspace',
    description: 'Opens a workspace as the active one, as a click in the workspace switcher would.',
    input_schema: takes({
      workdir: { type: 'string', description: 'The folder exactly as `list_workspaces` gave it.' },
    }),
  },
  {
    name: 'get_cli_help',
    description:
      "Returns the built-in help of the back end's command line, for the listing of all commands or for one command. " +
      'It only reads the help; no command is run.',
    input_schema: takes(
      {
        command: {
          type: 'array',
          items: { type: 'string' },
          description: 'The path of the command, such as ["describe", "info"]. Leave it out to list all commands.',
        },
      },
      [],
    ),
  },
  {
    name: 'read_file',
    description: 'Reads a text file in the open workspace. Fails when no workspace is open.',
    input_schema: takes({ path }),
  },
  {
    name: 'write_file',
    description:
      'Creates or replaces a text file in the open workspace. The user is always asked first; if they refuse, the ' +
      'file is unchanged.',
    input_schema: takes({ path, content: { type: 'string', description: 'The complete new text of the file.' } }),
  },
];

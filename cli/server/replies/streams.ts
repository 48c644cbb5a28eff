import {
  ProtoCmdDescribeStream,
  ProtoCmdDescribeStreamEntry,
  ProtoCmdDescribeStreamPaths,
  ProtoCmdDescribeStreamStatus,
  ProtoCmdListDepots,
  ProtoCmdListStreams,
  ProtoXQDepotResponse,
  ProtoXQStreamResponse,
} from '../../../desktop/ui/schema/index.ts';
import { Failure } from '../../failure.ts';
import { fill } from '../../fill.ts';
import { settingsFor, type Given } from '../../settings.ts';
import { encodeName, listDepots as depotsOf } from '../depots.ts';
import { signedIn } from '../session.ts';
import { findStream, flowsOf, listStreams as streamsOf, type Stream, type StreamFilter } from '../streams.ts';
import { seconds } from '../time.ts';

export function listDepots(input: Given & { type: string | undefined }): ProtoCmdListDepots {
  const { server } = signedIn(settingsFor(input));
  const depots = depotsOf(server, input.type).map(({ name, type, created }) =>
    fill(new ProtoXQDepotResponse(), {
      name: encodeName(name),
      type,
      map: `${encodeName(name)}/...`,
      time: seconds(created),
    }),
  );
  return fill(new ProtoCmdListDepots(), { depots });
}

export function listStreams(
  input: Given & { filter: string | undefined; limit: string | undefined },
): ProtoCmdListStreams {
  const { server } = signedIn(settingsFor(input));
  const limit = Number(input.limit ?? 0);
  if (!Number.isSafeInteger(limit) || limit < 0)
    throw new Failure('invalidArguments', '--limit must be a whole number.');
  const streams = streamsOf(server, { ...readFilter(input.filter), limit }).map(streamReply);
  return fill(new ProtoCmdListStreams(), { streams });
}

function readFilter(filter = ''): StreamFilter {
  const [, depot, parent] = /^(?:Stream~=\/\/([^/]+)|Parent=(.+))$/.exec(filter) ?? [];
  if (filter && !depot && !parent)
    throw new Failure('invalidArguments', '--filter must be "Stream~=//DEPOT" or "Parent=STREAM".');
  return { depot, parent };
}

function streamReply(stream: Stream): ProtoXQStreamResponse {
  const { path, name, type, parent, firmerThanParent, desc, owner, updated } = stream;
  const { toParent, fromParent } = flowsOf(stream);
  return fill(new ProtoXQStreamResponse(), {
    stream: path,
    name,
    type,
    parent,
    desc,
    owner,
    firmerthanparent: `${firmerThanParent}`,
    changeflowstoparent: `${toParent !== ''}`,
    changeflowsfromparent: `${fromParent !== ''}`,
    update: seconds(updated),
  });
}

/** Every stream shares all its files; none brings files in from elsewhere. */
export function describeStreams(input: Given & { streams: string[] }): ProtoCmdDescribeStream {
  const { server } = signedIn(settingsFor(input));
  const streams = input.streams.map((path) =>
    fill(new ProtoCmdDescribeStreamEntry(), {
      stream: streamReply(findStream(server, path)),
      paths: fill(new ProtoCmdDescribeStreamPaths(), { paths: ['share ...'] }),
    }),
  );
  return fill(new ProtoCmdDescribeStream(), { streams });
}

/** What flows between a stream and its parent. As long as the server holds no files, nothing waits on either side. */
export function describeStreamStatus(input: Given & { stream: string }): ProtoCmdDescribeStreamStatus {
  const { server } = signedIn(settingsFor(input));
  const stream = findStream(server, input.stream);
  const { toParent, fromParent } = flowsOf(stream);
  return fill(new ProtoCmdDescribeStreamStatus(), {
    stream: stream.path,
    type: stream.type,
    parent: stream.parent,
    parenttype: stream.parent === 'none' ? '' : findStream(server, stream.parent).type,
    firmerthanparent: stream.firmerThanParent,
    copyupallowed: toParent !== '',
    mergedownallowed: fromParent !== '',
    integtoparenthow: toParent,
    integfromparenthow: fromParent,
  });
}

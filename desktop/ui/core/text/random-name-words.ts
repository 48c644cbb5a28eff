// Words for names that nobody had to think up. Two favourites stand twice.
export const RANDOM_NAME_WORDS: readonly string[] = `
  acorn active agate agave agile air airy alabaster albatross album alcove alpaca alpine amaranth amber amethyst
  ample anchor anemone angelica anise antelope anthracite apple apricot aqua aquamarine arcade arch archway arctic
  armadillo armchair arrow artful ash aspen aster astral atlas atoll attic auburn auk aurora autumn autumnal avocet
  azalea azure backpack badge badger bagpipe baker balcony ball ballad balloon balmy balsam bamboo banjo banner
  barberry bark barley barn barnacle barrel basalt basil bat bay bayou beach beacon beagle bear bee beech beet beetle
  begonia beige bell bellows bench bergamot berry beryl bicycle bight binder birch biscuit bison blackbird blackthorn
  blanket blissful blizzard blossom blue bluebell bluebird bluejay blueprint bluff blush boat bobcat bodkin bold
  bonfire bonnet bonny book bookcase bookmark borage boreal botanic bough boulder bouncy bow bracelet braid brass
  brave bream breeze breezy briar brick bright brisk broad brocade bronze brook broom broth brush bubbly buckle bud
  buffalo bullfinch bumblebee bunting burgundy burrow bustard buttercup butterfly buzzard cabinet calcite calendula
  calico calm camel camellia camomile camp canal candid canopy canyon cape capybara caramel caravan caraway card
  cardamom cardigan cardinal caribou caring carmine carnation carnelian carousel carp carriage cart cascade cashew
  cat catfish catkin cave cavern cedar celadon cello cerise cerulean chaffinch chair chalcedony chalk chameleon
  chamois champagne chandelier channel chapel charcoal chard charm chasm cheerful cheery cheetah cherry chervil
  chestnut chickadee chicory chime chinchilla chipmunk chirpy chocolate chord chorus chrome cicada cicely cinnamon
  circle cirrus citadel citrine clam clapper classic clear clematis clementine clever cliff cloister cloth cloud
  clove clover clownfish coach coast coati cobalt cockatoo cockle cocoa coffee coin collage collie comb comet compass
  concerto concord condor cone coot copper coral corgi coriander cormorant cornflower corridor corundum cosmic cosmos
  cosy cottage couch cougar cove coyote crab crag cranberry crane crate crater crayfish cream creek crest cricket
  crimson crisp crochet crocus crumpet crystal cube cuckoo cumin cup cupola curious curlew currant current curtain
  cushion cuttlefish cyan cymbal cypress dace daffodil dahlia dainty daisy dale dam damask damselfly damson dance
  dandelion dapper daring date dawn daybreak daylight dazzling deer deft dell delta denim desert dew diamond diary
  dinghy dingo dip dipper dolomite dolphin dome domino door doorway dormouse dotterel dove dragonfly drawing dreamy
  drizzle drummer duck duckling dugong dulcimer dune dunlin dunnock dusk eager eagle earnest earth easel easel ebony
  eclipse eddy eel egret eider eland elder elderberry elegant elephant elk embroidery emerald emu endive engine
  envelope epic equinox ermine estuary etching eucalyptus evening everglade evergreen exact fabled fabric facade fair
  faithful falcon famous fan fancy fearless feather feldspar fell fen fern ferret ferry festive fiddle field fig
  finch fir firefly fjord flagon flagstone flame flamingo flannel flask flax fleece floral flounder flower fluent
  fluffy fluorite flute fog foliage folio fond footbridge ford forge fork fountain fox foxglove freesia fresh fret
  friendly frieze fringe frog frost frosty fuchsia fugue funny gable galaxy gale galena gallant gallery gannet garden
  garnet gate gazebo gazelle gear gecko generous gentian gentle genuine geode geranium geyser giddy gifted gingham
  ginkgo giraffe glacier glad glade gladiolus glass gleaming glen globe glossy glove glowing glue gneiss goat godwit
  gold golden goldfinch goldfish gondola goose gooseberry gopher gorge gorse goshawk gouache graceful gramophone
  granary grand granite grapefruit graphite grass grasshopper grateful gravel great grebe green greenhouse grey
  greyhound grid grouse grove guava gulf gull guppy gust gypsum hail hammer hamster handle handy happy harbour hardy
  hare harmonica harmony harness harp harrier hat haven hawk hawthorn haze hazel headland headphone hearth hearty
  heath heather hedge hedgehog helmet helpful hematite heroic heron hibiscus hickory highland hill hillock hinge
  hippo hollow holly honest honey honeysuckle hoopoe hopeful horizon horn hornbill horse hound house humble
  hummingbird husky hut hyacinth hydrangea hyssop ibex ibis ice iceberg icicle icy ideal iguana impala indigo ink
  inlet iris island isle islet isthmus ivory ivy jacaranda jackdaw jacket jade jaguar jasmine jasper jaunty jay
  jellyfish jet jetty jewel jolly jonquil jovial joyful jubilant jungle juniper kangaroo keen kelp kestrel key
  keyhole keystone khaki kiln kimono kindly kingfisher kiosk kite kitten kiwi knitting knoll knot koala koi kudu
  kumquat ladder ladle ladybird lagoon lake lakeside lamb lamp lamprey land landing lane lapis lapwing larch lark
  larkspur lasso latch lathe laurel lava lavender leaf leafy leather ledge ledger lemming lemon lemur lens leopard
  letter lettuce lever library lichen light lighthouse lightning lilac lily limber lime limestone limpet linen linnet
  lintel lion lively lizard llama llano lobelia lobster loch locket loft loon loop lovage lowland loyal lucid lucky
  luminous lunar lupin lush lute lychee lynx lyre lyric macaw magenta magic magnetite magpie mahogany maize majestic
  malachite mallard mallow manatee mandarin mandolin mango mangrove mantle map maple marble marimba marina marine
  marjoram marker market marlin marmot maroon marram marsh marten martin marzipan mask mauve mayfly meadow meadowlark
  medal meerkat mellow melody mere merlin merry mesa mica microscope midday midnight mighty mild mill mimosa mineral
  minnow mint mirror mist misty mobile model modest mongoose monocle monsoon moon moonbeam moonlight moonstone moor
  moorhen mooring moorland moose morning mosaic moss motif mould mountain mouse mouth muffin mulberry mushroom music
  musical muslin mussel mustard myrtle mystic napkin narcissus narwhal nasturtium navy neat nebula necklace needle
  nest net newt nickel nifty night nightfall nightingale nightjar nimble noble noon north northern note nougat nugget
  nuthatch oak oar oasis obsidian ocean ocelot ochre octopus ode okapi oleander olive omelette onyx opal opera
  opossum orange orb orbit orchard orchid orchid oregano origami oriole ornament osier osprey ostrich otter ottoman
  outcrop outline owl oxlip oyster paddle padlock pagoda paint paintbrush palace palette palm pampas pancake panda
  panel pangolin pansy panther pantry papaya paper papyrus parachute parade parakeet parasol parquet parrot parsley
  parsnip partridge pass passionflower pastry pasture patchwork path pattern pavement peaceful peach peacock peak
  pear pearl pebble pegasus pelican pencil pendant pendulum penguin peninsula penny peony pepper perch peregrine
  peridot periwinkle perky petrel petunia pewter pheasant phlox piano piccolo picnic picture pigeon pigment pika pike
  pillow pimpernel pine pineapple pink pipit pistachio piston pitcher placid plain planet plank plaster plateau
  platform platinum platypus playful playground pleat plover plume pocket poem polar polder polecat polished polite
  polka poncho pond pontoon pony pool porcelain porch porcupine porpoise portal portrait possum postcard poster
  potter prairie prawn precious press pretty prime primrose primula prism privet promontory protea proud ptarmigan
  pudding puddle puffin puma pumice pumpkin puppy pure purple purse puzzle pyramid pyrite quail quaint quarry quartet
  quartz quartzite quay quick quiet quill quilt quince quiver quokka rabbit raccoon racket radiant radio raft ragwort
  railway rain rainbow raindrop rake ramp rapid rare raspberry ravine ray record redpoll redshank redstart redwood
  reed reef reel regal reindeer reseda rhino rhodonite rhubarb rhythm rice riddle ridge ring rise river riverbank
  rivulet roach robin rock rondo roof rook rooster rose rosehip rosemary rosette rosy rotor rowan rowboat royal ruby
  rudder rufous ruler rural rush russet rust rustic rye saffron sage sail sailor salmon salt samphire sand sandal
  sandbank sandcastle sandpiper sandstone sapphire sash satin saucer savanna savory saxophone scaffold scallop
  scarlet scenic schooner scone scoter scree scribe script scroll sculptor sea seahorse seal season sepia serenade
  serene serpentine sesame shade shadow shallot shamrock sharp shawl shell shelter shingle shining shiny ship shirt
  shoal shore shower shrimp sienna sieve signal silent silhouette silken silky silt silver simple sincere sketch
  sketchbook ski skiff skilful skillet skink skua sky skylark skyline slate sled sleigh sloop slope sloth smart smock
  smoke snail snipe snow snowberry snowdrift snowdrop snowfall snowflake snowy snug soapstone social sofa solar solid
  solstice sonata sonic sorghum sorrel south southern spaniel spark sparkling sparrow spatula speedwell speedy spice
  spinel spinney spiral spire spirited splendid spoonbill spring sprinkle spruce spry squid squirrel stable staircase
  stamp star starfish starlight starling stately steady steel stellar steppe stingray stoat stocking stone storm
  strait strand stratus strawberry stream studio sturdy sturgeon subtle sugar suitcase sumac summer summit sun
  sunbeam sunbird sundial sundown sunflower sunlight sunny sunrise sunset sunshine sunstone super surf swallow swan
  sweet swell swift swing swirling sycamore table tadpole taiga tamarin tambourine tanager tangerine tapestry tapir
  tarn tarragon tarsier tartan taupe tavern tawny tea teacup teak teal teapot tempest tempo tent tern terrapin
  terrier texture thankful thaw thicket thimble thistle thoughtful thread threshold thrift thrifty thrush thunder
  thyme tidal tide tidy tiger tile timber tinsel toad toast tomato topaz torch torrent tortoise toucan tourmaline
  tower track tractor trail tram tranquil trapeze travertine triangle tributary trombone trophy trout trowel trunk
  trusty tuna tundra tunic tunnel turkey turnstone turquoise turret turtle twig twilight twine ultramarine umber
  unique upbeat urban urchin urn vale valerian valiant valise valley vane vanilla varnish vase vast veranda verbena
  verdant verdigris vermilion vessel vest vetch vibrant vicuna villa vine viola violet vista vivid volcano waffle
  wagon wagtail waistcoat wallaby walnut walrus warbler wardrobe warm watercolour waterfall waterlily watermelon wave
  wax waxwing weather west western whale wharf wheat wheatear whimbrel whimsical whippet whirlpool whistle
  whitethroat wigeon wild wildcat wilderness willing willow wind window windowsill windy wine winter wise wisteria
  witty wolf wolverine wombat wonderful wood woodcock woodland woodlark woodpecker woodwork wool woolly wren
  xylophone yacht yak yarn yarrow yew yoghurt yucca zany zebra zenith zephyr zesty zinc zipper zircon zucchini
`
  .trim()
  .split(/\s+/);

/**
 * Draws one word from the list, with each entry equally likely. "easel" and "orchid" stand in it
 * twice and so come up twice as often as the others. Nothing is remembered between calls: two
 * draws in a row can give the same word, so a caller that joins several words or needs a name that
 * isn't taken yet has to check for that itself. The order of the list plays no part in the draw,
 * so words can be added or removed anywhere, as long as white space separates them.
 */
export function randomWord(): string {
  // `Math.random` stays below 1, so rounding down gives an index from 0 to the length minus 1:
  // with three words, 0.99 * 3 is 2.97 and picks index 2, the last one. `Math.round` would
  // sometimes reach index 3, past the end, and would favour the middle. The `!` holds because the
  // list isn't empty. The list is trimmed before it is split; otherwise the line breaks at its two
  // ends would add an empty text at the front and at the back, and a draw could return one of
  // them.
  return RANDOM_NAME_WORDS[Math.floor(Math.random() * RANDOM_NAME_WORDS.length)]!;
}

#!/bin/bash
# Feeds random and mutated texts to all readers of texts from outside: tools/random_texts.sh [BYTES [SEED]]
# Readers stop at the first error, so they take about a third of the bytes.
export RANDOM_BYTES=${1:-10000000} RANDOM_SEED=${2:-$RANDOM}
echo "$RANDOM_BYTES bytes for each reader, seed $RANDOM_SEED"
exec "$(dirname "$0")/../test" -R RandomTexts

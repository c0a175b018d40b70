// node data/scratch/join.mjs out.png a.jpg b.png …  : side by side, each 812 high at most
import sharp from 'sharp';

const [out, ...files] = process.argv.slice(2);
const ims = await Promise.all(
  files.map(async (f) => {
    const b = await sharp(f).resize({ height: 1218 }).png().toBuffer({ resolveWithObject: true });
    return b;
  }),
);
let x = 0;
const comp = ims.map(({ data, info }) => {
  const c = { input: data, left: x, top: 0 };
  x += info.width + 12;
  return c;
});
await sharp({ create: { width: x, height: 1218, channels: 3, background: '#888' } })
  .composite(comp)
  .png()
  .toFile(out);
